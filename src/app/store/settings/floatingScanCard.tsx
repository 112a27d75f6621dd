/*
 * Offers a switch for the floating scan button and keeps the choice outside the settings form, so
 * it applies at once without Save. The state starts from the stored choice, read once when the
 * card is mounted.
 */
import { useState } from 'react';
import { isFloatingScanEnabled, setFloatingScanEnabled } from '../../shell/floatingScan.tsx';
import { canCameraScan, FormCard, Switch } from '../../ui/index.ts';

/** Switches the floating scan button on this device. Hidden without a camera. */
export function FloatingScanCard() {
  const [isOn, setIsOn] = useState(isFloatingScanEnabled);
  if (!canCameraScan()) return null;
  return (
    <FormCard
      name="Floating Scan Button"
      help="A small camera bubble you can drag anywhere on screen. Tap it to jump to Sell and scan instantly — available on every page, not just Sell. Off by default; the camera icon stays next to Search either way."
      beside={
        <Switch
          checked={isOn}
          label="Floating Scan Button"
          title={isOn ? 'Turn off' : 'Turn on'}
          onChange={(on) => {
            // The stored choice is what counts for the button; the local state below just makes
            // the switch and its title follow.
            setFloatingScanEnabled(on);
            setIsOn(on);
          }}
        />
      }
    />
  );
}
