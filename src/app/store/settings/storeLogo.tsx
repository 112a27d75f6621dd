/*
 * The card for choosing or removing the store's own logo. The picture is kept as text in the
 * settings draft, so it is stored together with the other settings.
 */
import { pictures } from '../../../domain/pictures.ts';
import { FormCard, PictureField } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

export function StoreLogo({ form: { values, set } }: { form: SettingsForm }) {
  // Removing the logo must give an empty string, since `??` turns a missing picture into ''. The
  // limits in the help text are written by hand, apart from `pictures.logo`, so keep the two in
  // step.
  return (
    <FormCard
      name="Store Logo"
      help="Replaces the default Orvek watermark on the Sell page. PNG / JPEG / WebP, max 500KB. Square images work best (e.g. 300×300)."
    >
      <PictureField
        label="Logo"
        rule={pictures.logo}
        picture={values.customLogoBase64}
        onChange={(picture) => set({ customLogoBase64: picture ?? '' })}
        none={
          <>
            No custom logo
            <br />
            (showing default)
          </>
        }
        alt="Store logo preview"
        remove="✕ Reset to default logo"
        removeTitle="Restore the default Orvek logo on the Sell page"
      >
        Tip: use a transparent PNG so the logo looks clean on any background. The change appears immediately on every
        device after the next sync (within 30 seconds).
      </PictureField>
    </FormCard>
  );
}
