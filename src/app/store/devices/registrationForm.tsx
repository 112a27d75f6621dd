/*
 * Edits the tax registration of one device in a draft and stores it through the API. The draft
 * holds plain strings for the inputs, and saving turns blank ones back into null. After a
 * successful save the device list is refreshed and the form closes itself through `onClose`, which
 * Cancel also calls.
 */
import type { PairedDevice } from '../../../domain/store/devices.ts';
import { refresh } from '../../shell/queries.ts';
import { Checkbox, Field, InlineForm, Input, MobileDatePicker, useDraft } from '../../ui/index.ts';
import { saveDeviceTaxRegistration } from '../api.ts';

/** The form for the tax registration of a device, which is printed on its invoices. */
export function RegistrationForm({ device, onClose }: { device: PairedDevice; onClose: () => void }) {
  // The inputs need strings, so a missing value becomes an empty one here and is turned back into
  // null on saving. `active` is true unless the device says false explicitly, so a device without
  // a stored flag starts as active.
  const {
    values: form,
    set,
    changesOf,
  } = useDraft({
    birMin: device.birMin ?? '',
    birPtuNumber: device.birPtuNumber ?? '',
    birSerial: device.birSerial ?? '',
    birValidUntil: device.birValidUntil ?? '',
    active: device.birActive !== false,
  });

  // The order matters: the refresh comes after the save so that it fetches the new values, and
  // closing comes last. If the save or the refresh throws, `onClose` isn't reached and the form
  // stays open with what was typed.
  async function save() {
    // `changesOf` gets a function that brings the draft into the stored form. A serial number of "
    // AB1 " is sent as "AB1", and one of spaces alone as null. The date isn't trimmed, because it
    // comes from a picker and not from typing.
    await saveDeviceTaxRegistration(
      device.id,
      changesOf(({ birMin, birPtuNumber, birSerial, birValidUntil, active }) => ({
        birMin: birMin.trim() || null,
        birPtuNumber: birPtuNumber.trim() || null,
        birSerial: birSerial.trim() || null,
        birValidUntil: birValidUntil || null,
        active,
      })),
    );
    await refresh('devices');
    onClose();
  }

  return (
    <div className="mt-3 rounded-md bg-surface-2 p-4">
      <h3 className="mb-3 font-semibold">BIR registration for this terminal</h3>
      <InlineForm act="Save" kind="soft" save={save} onCancel={onClose}>
        <div className="grid grid-cols-2 gap-x-3 gap-y-4 phone:grid-cols-1">
          <Field label="Machine ID Number (MIN) *">
            <Input
              placeholder="As issued by BIR"
              maxLength={32}
              value={form.birMin}
              onChange={(birMin) => set({ birMin })}
            />
          </Field>
          <Field label="Permit to Use (PTU) No. *">
            <Input
              placeholder="PTU-yyyy-CAS-xxxx"
              maxLength={64}
              value={form.birPtuNumber}
              onChange={(birPtuNumber) => set({ birPtuNumber })}
            />
          </Field>
          <Field label="POS / Printer Serial No. *">
            <Input
              placeholder="From printer / terminal"
              maxLength={64}
              value={form.birSerial}
              onChange={(birSerial) => set({ birSerial })}
            />
          </Field>
          <Field label="PTU Valid Until">
            <MobileDatePicker value={form.birValidUntil} onChange={(birValidUntil) => set({ birValidUntil })} />
          </Field>
        </div>
        <Checkbox checked={form.active} onChange={(active) => set({ active })}>
          Active (uncheck to retire this terminal's BIR book without losing its history)
        </Checkbox>
        <p className="text-sm text-ink-3">
          This terminal's own SI number sequence — independent of every other device on this account. Missing any field
          marked * falls back to the Orvek Standard receipt at sale time on this terminal only.
        </p>
      </InlineForm>
    </div>
  );
}
