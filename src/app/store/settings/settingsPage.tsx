import { DeviceBranchCard } from '../../register/deviceBranchCard.tsx';
import { useAuth } from '../../shell/auth.ts';
import { FormGroup, Loaded, LongForm } from '../../ui/index.ts';
import { useSettings } from '../api.ts';
import { StoreSettings } from './storeSettings.tsx';

/** All that an owner sets, in the order of the cards. Cards in the second group save by themselves. */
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
        {isAdmin && <>{/* Branches */}</>}
        <DeviceBranchCard />
        {isAdmin && <>{/* Paired devices */}</>}
      </FormGroup>
    </LongForm>
  );
}
