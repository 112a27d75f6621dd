/*
 * Puts the settings page together from cards in two groups and adds the guided tour. The first
 * group loads the settings and then hands them to `StoreSettings`, which owns the draft and the
 * save bar. The cards of the second group are placed outside that draft. Cards meant for those who
 * run the store are left out for other users by asking `may('runTheStore')`.
 */
import { adminTabLinks } from '../../attendance/tabs.ts';
import { DeviceBranchCard } from '../../register/deviceBranchCard.tsx';
import { OpenRegistersCard } from '../../register/openRegistersCard.tsx';
import { CustomerDisplayAdsCard } from '../../sales/display/adsCard.tsx';
import { useAuth } from '../../shell/auth.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { FormGroup, Loaded, Loading, LongForm } from '../../ui/index.ts';
import { OrvekAccountCard } from '../account/orvekAccountCard.tsx';
import { useSettings } from '../api.ts';
import { BranchesCard } from '../branches/branchesCard.tsx';
import { PairedDevicesCard } from '../devices/pairedDevicesCard.tsx';
import { ExportAllData } from './exportAllData.tsx';
import { FloatingScanCard } from './floatingScanCard.tsx';
import { SignOutAndWipe } from './signOutAndWipe.tsx';
import { StoreSettings } from './storeSettings.tsx';
import { SETTINGS_TOUR_STEPS } from './tour.ts';

/** The settings page. The cards of the second group don't need "Save Settings". */
export default function SettingsPage() {
  const { may } = useAuth();
  // The query is passed whole to `Loaded`, which deals with waiting and failure. `StoreSettings`
  // is rendered only with settings at hand, because its drafts start from them.
  const settings = useSettings();
  // The account card stands outside `Loaded`, so it doesn't depend on the settings having loaded.
  // Inside `Loaded`, the parameter `settings` hides the query of the same name and is the loaded
  // value.
  return (
    <LongForm title="Settings" elsewhere={may('runTheStore') ? { name: 'Staff', links: adminTabLinks } : undefined}>
      <FormGroup name="Store settings">
        {may('runTheStore') && <OrvekAccountCard />}
        <Loaded query={settings} failed="Couldn't load the settings" loading={<Loading page />}>
          {(settings) => <StoreSettings settings={settings} />}
        </Loaded>
      </FormGroup>
      <FormGroup name="Branches and devices">
        {may('runTheStore') && <BranchesCard />}
        <DeviceBranchCard />
        <FloatingScanCard />
        {may('runTheStore') && (
          <>
            <CustomerDisplayAdsCard />
            <PairedDevicesCard />
            <OpenRegistersCard />
            <ExportAllData />
            <SignOutAndWipe />
          </>
        )}
      </FormGroup>
      <SectionTour
        sectionKey="settings"
        title="Settings"
        intro="Set up your whole store in one place — business information, tax and receipt rules, branches, devices, and your owner account."
        steps={SETTINGS_TOUR_STEPS}
      />
    </LongForm>
  );
}
