/*
 * Lists the devices known to the settings and lets their names be edited or forgotten. Each edit
 * passes a complete new list to the shared settings form, with the id as the fixed key and the
 * name as the part that changes. The id is shown beside the name, because it still identifies a
 * device whose name is empty.
 */
import { CloseButton, FormCard, Input, look } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

export function KnownDevices({ form: { values, set } }: { form: SettingsForm }) {
  const devices = values.knownDevices;
  // Replaces the entry with the same id and keeps the order, so a row doesn't jump while its name
  // is typed. The others are passed on as they are.
  const rename = (id: string, name: string) =>
    set({ knownDevices: devices.map((device) => (device.id === id ? { id, name } : device)) });
  return (
    <FormCard
      name="Device Names"
      help={
        'Each device registers itself automatically when it first opens the app. Rename them here so staff can pick "Front Counter" instead of a raw ID when transferring a cart.'
      }
    >
      {devices.length === 0 && (
        <p className={look.hint}>No devices registered yet — they appear here automatically on first use.</p>
      )}
      <ul className="space-y-2">
        {devices.map(({ id, name }) => (
          <li key={id} className="flex items-center gap-3 phone:gap-2">
            <Input
              aria-label={`Name of device ${id}`}
              placeholder="Device name (e.g. Front Counter)"
              maxLength={80}
              className="min-w-0 flex-1"
              value={name}
              onChange={(name) => rename(id, name)}
            />
            <span className="w-40 truncate font-mono text-xs text-ink-3 phone:w-20" title={id}>
              {id}
            </span>
            <CloseButton
              label="Forget this name"
              onClick={() => set({ knownDevices: devices.filter((device) => device.id !== id) })}
            />
          </li>
        ))}
      </ul>
    </FormCard>
  );
}
