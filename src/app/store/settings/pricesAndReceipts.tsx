/*
 * Two cards that edit the price symbol, the VAT settings and the receipt paper width. Both get the
 * draft of the settings page as `form`: they show its `values` and hand changes back through
 * `set`, so they keep no state of their own. What is chosen here stays in the draft until the save
 * bar of the page stores it.
 */
import { Button, Field, FormCard, Input, NumericInput, Select } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

/**
 * An empty symbol stays empty in the draft. Only the preview falls back to ₱, so clearing the box
 * shows "₱1,234.56" and typing $ shows "$1,234.56".
 */
export function Currency({ form: { values, set } }: { form: SettingsForm }) {
  return (
    <FormCard name="Currency" help="Symbol shown before all prices throughout the app and on receipts.">
      <div className="flex items-end gap-4">
        <Field label="Currency Symbol">
          <Input
            maxLength={4}
            placeholder="e.g. ₱ $ € £"
            className="w-32! text-center"
            value={values.currencySymbol}
            onChange={(currencySymbol) => set({ currencySymbol })}
          />
        </Field>
        <span className="money pb-2.5 text-ink-2">Preview: {values.currencySymbol || '₱'}1,234.56</span>
      </div>
    </FormCard>
  );
}

export function VatAndReceipt({ form: { values, set } }: { form: SettingsForm }) {
  // Both steps are optional because a plain browser has no desktop object. The button for the
  // printer settings appears only if the desktop program offers that function.
  const shell = globalThis.orvekDesktop?.devTools;
  // The error text appears above 100: a rate of 100 passes and 100.5 shows it. The hint appears
  // only while the draft says exclusive. Paper widths are strings, '58' and '80', not numbers.
  return (
    <FormCard name="VAT & Receipt" className="settings-vat-card">
      <div className="grid grid-cols-2 gap-4">
        <Field
          label="VAT Type"
          className="col-span-full"
          hint={
            values.vatType === 'exclusive' &&
            'The till shows this VAT but does not add it to the total. If your prices already include VAT, choose VAT Inclusive.'
          }
        >
          <Select
            options={[
              { value: 'inclusive', label: 'VAT Inclusive (prices include VAT)' },
              { value: 'exclusive', label: 'VAT Exclusive (VAT added on top)' },
            ]}
            value={values.vatType}
            onChange={(vatType) => set({ vatType })}
          />
        </Field>
        <Field label="VAT Rate (%)" error={values.vatRate > 100 && 'At most 100'}>
          <NumericInput empty={12} value={values.vatRate} onChange={(vatRate) => set({ vatRate })} />
        </Field>
        <Field label="Paper Width (mm)">
          <Select
            options={[
              { value: '58', label: '58 mm' },
              { value: '80', label: '80 mm' },
            ]}
            value={values.paperWidth}
            onChange={(paperWidth) => set({ paperWidth })}
          />
        </Field>
      </div>
      {shell?.printerSettings && (
        <Button className="mt-4" onClick={() => shell.printerSettings?.()}>
          Printer Settings
        </Button>
      )}
    </FormCard>
  );
}
