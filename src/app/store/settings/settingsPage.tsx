import { DeviceBranchCard } from '../../register/deviceBranchCard.tsx';
import { useAuth } from '../../shell/auth.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { FormGroup, Loaded, LongForm } from '../../ui/index.ts';
import { useSettings } from '../api.ts';
import { FloatingScanCard } from './floatingScanCard.tsx';
import { SignOutAndWipe } from './signOutAndWipe.tsx';
import { StoreSettings } from './storeSettings.tsx';
import { SETTINGS_TOUR_STEPS } from './tour.ts';

/** All that an owner sets, in the order of the cards. Those of the second group save by themselves. */
export default function SettingsPage() {
  const { isAdmin } = useAuth();
  const settings = useSettings();
  return (
    <LongForm title="Settings">
      <FormGroup name="Store settings">
        {/* The owner's account */}
        <Loaded query={settings} failed="The settings did not load">
          {(settings) => <StoreSettings settings={settings} />}
        </Loaded>
      </FormGroup>
      <FormGroup name="Branches and devices">
        {/* Branches */}
        <DeviceBranchCard />
        <FloatingScanCard />
        {/* Customer display, paired devices, open registers */}
        {isAdmin && <SignOutAndWipe />}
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
