/*
 * The card for the store's name, address, contact, TIN and the greeting on the customer display.
 * As in the other cards of the draft, what is typed goes through `set` under the key of that one
 * field and is stored later by the save bar.
 */
import { Field, FormCard, Input, TextArea } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

export function StoreInformation({ form: { values, set } }: { form: SettingsForm }) {
  // The settings tour finds this card by the class `settings-storeinfo-card`, so renaming it means
  // changing the tour step as well. The placeholders for contact and TIN are only examples of a
  // format; the card itself checks neither. The greeting is limited to 80 characters.
  return (
    <FormCard name="Store Information" className="settings-storeinfo-card">
      <div className="grid grid-cols-2 gap-4 phone:grid-cols-1">
        <Field label="Store Name" className="col-span-full">
          <Input value={values.storeName} onChange={(storeName) => set({ storeName })} />
        </Field>
        <Field label="Address" className="col-span-full">
          <TextArea
            rows={2}
            placeholder="Store address"
            value={values.storeAddress}
            onChange={(storeAddress) => set({ storeAddress })}
          />
        </Field>
        <Field label="Contact">
          <Input
            placeholder="+63 xxx xxx xxxx"
            value={values.storeContact}
            onChange={(storeContact) => set({ storeContact })}
          />
        </Field>
        <Field label="TIN">
          <Input placeholder="000-000-000-VAT" value={values.storeTin} onChange={(storeTin) => set({ storeTin })} />
        </Field>
        <Field
          label="Customer Display Greeting"
          hint="Shown under the store name on the customer-facing display. Keep it short."
          className="col-span-full"
        >
          <Input
            maxLength={80}
            placeholder="Welcome — Salamat sa pagbili"
            value={values.customerDisplayMessage}
            onChange={(customerDisplayMessage) => set({ customerDisplayMessage })}
          />
        </Field>
      </div>
    </FormCard>
  );
}
