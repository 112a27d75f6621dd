/*
 * Edits the receipt template and the business details that go on registered invoices. The values
 * come from the settings form that the parent passes in, and each edit goes straight back through
 * `set`, so nothing is stored from here. The region decides which templates are offered, and the
 * chosen template together with the VAT Rate decides whether a hint appears. In the text fields
 * null stands for a missing value: it is shown as an empty input, and an emptied input is put back
 * as null.
 */
import type { PosSettings, ReceiptTemplate } from '../../../domain/store/settings.ts';
import { Field, FormCard, Input, look, Notice, Select } from '../../ui/index.ts';
import { useIsPhilippine } from '../api.ts';
import type { SettingsForm } from './settingsForm.ts';

/**
 * The settings for registered invoices. Without `DEPLOYMENT_REGION=ph` on the store server, they are hidden, unless an
 * invoice is chosen as the receipt template.
 */
export function BirCompliance({ form: { values, set } }: { form: SettingsForm }) {
  const isPhilippine = useIsPhilippine();
  // Taken from the form and not from the stored settings, so the card reacts to a choice before it
  // is saved.
  const template = values.receiptTemplate;
  // Both conditions are needed. A shop outside the region that has an invoice template chosen must
  // still see the card, or it couldn't switch back. Once it picks 'orvek' here, the condition
  // holds and the card disappears at the next render.
  if (!isPhilippine && template === 'orvek') return null;
  return (
    <FormCard
      name="BIR Compliance"
      help={
        isPhilippine
          ? "This deployment issues BIR-compliant Sales Invoices for every sale. Choose the format that matches your business's actual BIR registration."
          : "Choose which receipt format to print at the till. Orvek Standard is the current receipt — pick it unless you've obtained a BIR Permit to Use (PTU) for a CAS/CRM."
      }
    >
      <div className="grid grid-cols-2 gap-4 phone:grid-cols-1 *:col-span-full">
        <Field label="Receipt Template" hint={vatContradiction(values)}>
          <Select
            options={isPhilippine ? invoices : [{ value: 'orvek', label: 'Orvek Standard (current)' }, ...invoices]}
            value={template}
            onChange={(receiptTemplate) => set({ receiptTemplate })}
          />
        </Field>
        <Notice>
          <span>
            <b className="font-semibold">All fields below are BIR-mandated</b> and must appear on every Sales Invoice.
            Machine ID Number (MIN), Permit to Use (PTU) No., and POS/Printer Serial No. are now set per physical
            terminal — see the <b className="font-semibold">Devices</b> section below. Each terminal issues its own SI
            number in monotonically-increasing sequence — never resets, survives reinstalls.
          </span>
        </Notice>
        <Field label="Registered Business Name *">
          <Input
            placeholder="As shown on BIR Form 2303"
            maxLength={120}
            value={values.birBusinessName ?? ''}
            onChange={(name) => set({ birBusinessName: name || null })}
          />
        </Field>
        <Field label="Owner / Corporate Officer Name">
          <Input
            placeholder="Sole proprietor or signatory"
            maxLength={120}
            value={values.birOwnerName ?? ''}
            onChange={(name) => set({ birOwnerName: name || null })}
          />
        </Field>
        <Field label="Business Address *">
          <Input
            placeholder="Full registered address"
            maxLength={240}
            value={values.birAddress ?? ''}
            onChange={(address) => set({ birAddress: address || null })}
          />
        </Field>
        <Field label="TIN *" className="wide:col-span-1!">
          <Input
            placeholder="e.g. 123-456-789-00001"
            maxLength={32}
            value={values.birTin ?? ''}
            onChange={(tin) => set({ birTin: tin || null })}
          />
        </Field>
        <Field label="Vendor Accreditation No." className="wide:col-span-1!">
          <Input
            placeholder="Orvek POS accred no."
            maxLength={64}
            value={values.birVendorAccred ?? ''}
            onChange={(number) => set({ birVendorAccred: number || null })}
          />
        </Field>
        <p className={look.hint}>
          Missing required fields, or a terminal with no MIN/PTU/Serial registered under Devices, fall back to printing
          the Orvek Standard receipt at sale time, with a toast warning the cashier.
        </p>
      </div>
    </FormCard>
  );
}

/** The hint if the chosen invoice and the VAT Rate don't fit together. Undefined if they do. */
function vatContradiction({ receiptTemplate, vatRate }: PosSettings): string | undefined {
  // A non-VAT invoice contradicts any rate above 0. With 'bir_nonvat' and a rate of 12 the hint
  // starts with "The VAT Rate is 12%"; with a rate of 0 this check passes and the next one doesn't
  // apply. It is just a hint and doesn't block the choice.
  if (receiptTemplate === 'bir_nonvat' && vatRate > 0) {
    return `The VAT Rate is ${vatRate}%. If your business is registered for VAT, choose the VAT invoice. If it isn't, set the rate to 0.`;
  }
  // The opposite case: a VAT invoice with a rate of 0. The 'orvek' template matches neither check,
  // so it gets no hint at any rate.
  if (receiptTemplate === 'bir_vat' && vatRate === 0) return 'The VAT Rate is 0, so these invoices show no VAT.';
}

/**
 * The templates that count as invoices. Outside the Philippines the card puts the 'orvek' option
 * in front of them; inside, these are the whole choice. The values must be members of
 * `ReceiptTemplate`, because the chosen one is written to the form unchanged.
 */
const invoices: { value: ReceiptTemplate; label: string }[] = [
  { value: 'bir_vat', label: 'BIR VAT-Registered Sales Invoice' },
  { value: 'bir_nonvat', label: 'BIR Non-VAT Sales Invoice' },
];
