/*
 * Edits the four lines of a text ad in a draft and shows them at once in the same `TextAd`
 * component that the list of ads uses for its previews. Whether an `ad` is passed decides between
 * editing and adding, in the titles as well as in `save`. After saving, the shared ads query is
 * refreshed, so the list behind the dialog shows the result.
 */
import type { CustomerDisplayAd } from '../../../domain/sales/customerDisplay.ts';
import { refresh } from '../../shell/queries.ts';
import { Field, FormDialog, Input, latestOf, look, useDraft } from '../../ui/index.ts';
import { TextAd } from './ads.tsx';
import { createAd, updateAd, useAds } from './api.ts';

/**
 * The names are keys of the draft, and `as const` keeps them as literal types, so that
 * `lines[name]` type-checks. `most` becomes the `maxLength` of the input.
 */
const fields = [
  { name: 'textEyebrow', label: 'Eyebrow (optional)', most: 40, example: 'e.g. SAKTO PROMO' },
  { name: 'textHeadline1', label: 'Headline — line 1', most: 40, example: 'e.g. Buy 1' },
  { name: 'textHeadline2', label: 'Headline — line 2 (optional)', most: 40, example: 'e.g. Take 1' },
  { name: 'textSubtext', label: 'Subtext (optional)', most: 80, example: 'e.g. Coffee Sachet 20g · while stocks last' },
] as const;

/** Adds or edits an ad that is only text, with a preview. */
export function TextAdDialog({
  ad,
  displayOrder,
  onClose,
}: {
  /**
   * Left out for a new ad.
   */
  ad?: CustomerDisplayAd;
  /** The place of a new ad in the list. */
  displayOrder: number;
  onClose: () => void;
}) {
  const latest = latestOf(ad, useAds().data);
  // The inputs need strings, so a new ad or a missing text starts as an empty one.
  const {
    values: lines,
    set,
    changes,
  } = useDraft({
    textEyebrow: latest?.textEyebrow ?? '',
    textHeadline1: latest?.textHeadline1 ?? '',
    textHeadline2: latest?.textHeadline2 ?? '',
    textSubtext: latest?.textSubtext ?? '',
  });
  // A headline of spaces alone counts as missing and blocks saving. The trimmed text serves only
  // this check and the preview; `save` sends the lines as typed.
  const headline = lines.textHeadline1.trim();

  // An edit sends only the changed fields, so it leaves the ad's place and visibility alone. A new
  // ad needs its type, all four lines and its place.
  async function save() {
    await (ad ? updateAd(ad.id, changes) : createAd({ mediaType: 'text', ...lines, displayOrder }));
    await refresh('customer-display-ads');
  }

  return (
    <FormDialog
      className="max-w-4xl! phone:max-w-none!"
      title={ad ? 'Edit Text Ad' : 'Add Text Ad'}
      act={ad ? 'Save' : 'Create'}
      byEnter
      obstacle={!headline && 'Enter the first line of the headline.'}
      save={save}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-6 phone:flex phone:flex-col-reverse phone:gap-4">
        <div className="space-y-3">
          {fields.map(({ name, label, most, example }) => (
            <Field key={name} label={label} required={name === 'textHeadline1'}>
              <Input
                autoFocus={name === 'textHeadline1'}
                maxLength={most}
                placeholder={example}
                value={lines[name]}
                onChange={(text) => set({ [name]: text })}
              />
            </Field>
          ))}
        </div>
        <div>
          <h3 className={look.label}>Preview</h3>
          <div className="aspect-video overflow-hidden rounded-md">
            <TextAd small ad={{ ...lines, textHeadline1: headline || 'Headline line 1' }} />
          </div>
          <p className="mt-3 text-xs text-ink-3">
            Text is always centered and sized to fit the screen — the preview on the right scales down the same layout
            the customer display actually shows.
          </p>
        </div>
      </div>
    </FormDialog>
  );
}
