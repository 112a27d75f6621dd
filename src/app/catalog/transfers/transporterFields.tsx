/*
 * Renders the inputs for a carrier's contact, ID type and ID number. It keeps no state: the values
 * come from the caller, and an edit goes back through `set`.
 */
import { logisticsIdTypes, type TransporterForm } from '../../../domain/catalog/stockTransfers.ts';
import { Field, Input, Select } from '../../ui/index.ts';

/**
 * Required makes the caller supply a value for each field, with '' for a blank one; '' is also the
 * value of the "— None —" option.
 */
type Papers = Required<Omit<TransporterForm, 'logisticsName'>>;

/** The contact and the ID of the person who carries the goods. */
export function TransporterFields({
  values,
  set,
  contactLabel,
  idTypeLabel,
  contactClass,
}: {
  values: Papers;
  /**
   * Gets just the field that was edited, so the caller must merge it into its values and not
   * replace them.
   */
  set: (changes: Partial<Papers>) => void;
  contactLabel: string;
  idTypeLabel: string;
  contactClass?: string;
}) {
  return (
    <>
      <Field label={contactLabel} className={contactClass}>
        <Input
          placeholder="e.g. 0917-123-4567"
          value={values.logisticsContact}
          onChange={(logisticsContact) => set({ logisticsContact })}
        />
      </Field>
      <Field label={idTypeLabel}>
        <Select
          options={[{ value: '', label: '— None —' }, ...logisticsIdTypes]}
          value={values.logisticsIdType}
          onChange={(logisticsIdType) => set({ logisticsIdType })}
        />
      </Field>
      <Field label="ID number / code (optional)">
        <Input
          placeholder="e.g. N01-23-456789"
          value={values.logisticsIdNumber}
          onChange={(logisticsIdNumber) => set({ logisticsIdNumber })}
        />
      </Field>
    </>
  );
}
