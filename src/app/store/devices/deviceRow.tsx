import { useState } from 'react';
import { longAgo } from '../../../domain/dates.ts';
import { MOST_LABEL_CHARS, type PairedDevice } from '../../../domain/store/devices.ts';
import { getDeviceId } from '../../shell/api.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Badge,
  Button,
  ConfirmDialog,
  ErrorLine,
  InlineForm,
  Input,
  Select,
  useAct,
  useDraft,
} from '../../ui/index.ts';
import { lockDeviceToBranch, nameDevice, removeDevice, useBranches } from '../api.ts';
import { RegistrationForm } from './registrationForm.tsx';

/** The state of a form in the list. Only one device can have this form open. */
export interface Editing {
  open: boolean;
  setOpen: (open: boolean) => void;
}

/** A device with its settings for admins. */
export function DeviceRow({
  device,
  nameForm,
  registrationForm,
}: {
  device: PairedDevice;
  nameForm: Editing;
  registrationForm?: Editing;
}) {
  const { id, deviceId, label, platform, lastCashier, lastSeenAt } = device;
  const [removing, setRemoving] = useState(false);
  const isThisOne = deviceId === getDeviceId();
  const title = label || devicePlatformLabel(platform);
  const lastUser = !label && lastCashier && `last used by ${lastCashier}`;
  const shortId = `ID ${deviceId.slice(0, 8)}…`;
  return (
    <li className="py-3">
      <div className="flex flex-wrap items-start gap-x-3 gap-y-2">
        <div className="min-w-0 flex-1 basis-64 phone:basis-full">
          {nameForm.open ? (
            <NameForm device={device} onClose={() => nameForm.setOpen(false)} />
          ) : (
            <div className="flex min-w-0 flex-wrap items-center gap-x-2">
              <b className="min-w-0 truncate font-semibold">{title}</b>
              {lastUser && <span className="text-ink-2">{lastUser}</span>}
              {isThisOne && <Badge>This device</Badge>}
              <Button
                kind="link"
                title="Name this device so it's easy to identify"
                onClick={() => nameForm.setOpen(true)}
              >
                {label ? 'Rename' : 'Name this device'}
              </Button>
            </div>
          )}
          <p className="money text-xs text-ink-3 phone:whitespace-normal" title={deviceId}>
            Last active {longAgo(lastSeenAt)} · {shortId}
          </p>
          {registrationForm && !registrationForm.open && (
            <p className="flex flex-wrap items-center gap-x-2 text-sm text-ink-2">
              <span className="wrap-anywhere">{registrationLine(device)}</span>
              <Button kind="link" onClick={() => registrationForm.setOpen(true)}>
                {device.birMin ? 'Edit' : 'Register for BIR'}
              </Button>
            </p>
          )}
        </div>
        <BranchLock device={device} />
        <Button className="hover:text-danger" onClick={() => setRemoving(true)}>
          Remove
        </Button>
      </div>
      {registrationForm?.open && <RegistrationForm device={device} onClose={() => registrationForm.setOpen(false)} />}
      {removing && (
        <ConfirmDialog
          title="Remove this device?"
          act="Remove"
          doing="Removing…"
          onConfirm={async () => {
            await removeDevice(id);
            await refresh('devices', 'me');
          }}
          onClose={() => setRemoving(false)}
        >
          <p>
            <b className="font-semibold text-ink">{title}</b> {[lastUser, shortId].filter(Boolean).join(' · ')}
          </p>
          <p className="mt-3">It will need to sign in again to use this account.</p>
          {platform === 'mobile' && (
            <p className="mt-3">Unsent data stays on it and is sent when someone signs in there again.</p>
          )}
          {isThisOne && <p className="mt-3">This is the device you are using now.</p>}
        </ConfirmDialog>
      )}
    </li>
  );
}

const PLATFORMS: Record<string, string> = { desktop: 'Desktop', mobile: 'Android', web: 'Web browser' };

const devicePlatformLabel = (platform: string | null) => PLATFORMS[platform ?? ''] ?? 'Unknown device';

function registrationLine({ birMin, birActive, birReceiptCounter }: PairedDevice): string {
  if (!birMin) return 'BIR: not registered';
  return `BIR: MIN ${birMin}${birActive === false ? ' (inactive)' : ''} · SI #${birReceiptCounter ?? 0}`;
}

function NameForm({ device, onClose }: { device: PairedDevice; onClose: () => void }) {
  const { values, set, changes } = useDraft({ name: device.label ?? '' });
  async function save() {
    if (changes.name !== undefined) await nameDevice(device.id, changes.name.trim() || null);
    await refresh('devices');
    onClose();
  }
  return (
    <InlineForm act="Save" kind="soft" save={save} onCancel={onClose} className="mb-1 flex-wrap items-center gap-2">
      <Input
        autoFocus
        aria-label="Name of this device"
        placeholder="e.g. Front counter PC"
        maxLength={MOST_LABEL_CHARS}
        className="min-w-32 flex-1 phone:min-w-full!"
        value={values.name}
        onChange={(name) => set({ name })}
      />
    </InlineForm>
  );
}

/** Locks a device to a branch, so that registers opened there belong to it. */
function BranchLock({ device: { id, branchId, branchName } }: { device: PairedDevice }) {
  const { data: branches = [] } = useBranches();
  const { isBusy, error, act } = useAct();
  const offered = branches.filter((branch) => branch.active || branch.id === branchId);
  const options = offered.map((branch) => ({
    value: String(branch.id),
    label: branch.name,
    disabled: !branch.active,
  }));
  // Show the current branch until the list is loaded.
  if (branchId && options.length === 0)
    options.push({ value: String(branchId), label: branchName ?? '', disabled: true });

  async function lock(chosen: string) {
    await lockDeviceToBranch(id, chosen ? Number(chosen) : null);
    await refresh('devices');
  }

  return (
    <div className="w-44 phone:w-auto phone:flex-1">
      <Select
        aria-label="Lock this device to one branch"
        title="Lock this device to one branch"
        disabled={isBusy}
        options={[{ value: '', label: 'Any branch' }, ...options]}
        value={String(branchId ?? '')}
        onChange={(chosen) => act(() => lock(chosen))}
      />
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
