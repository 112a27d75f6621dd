import { useState } from 'react';
import { forgetOpenCart } from '../sales/terminal/unfinishedSale.ts';
import { Button } from '../ui/index.ts';
import { SignInCard, SignInPage } from './signIn/parts.tsx';

/** Shown in place of the application while another tab uses this device's data. */
export function OpenElsewhere() {
  const [asked, setAsked] = useState(false);
  return (
    <SignInPage>
      <SignInCard title="Orvek is open in another tab">
        <p className="mb-5 text-ink-2">
          {asked
            ? 'The other tab is finishing what it is doing. If nothing happens, close it.'
            : 'Only one tab at a time can sell on this device. Continue here, or close this tab. A cart open in the other tab stays there.'}
        </p>
        <Button
          kind="main"
          size="large"
          className="w-full"
          busy={asked && 'Opening…'}
          onClick={() => {
            setAsked(true);
            void forgetOpenCart();
            globalThis.__orvekOffline?.takeOver();
          }}
        >
          Use Orvek here
        </Button>
      </SignInCard>
    </SignInPage>
  );
}
