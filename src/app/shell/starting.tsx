import { useEffect, useState } from 'react';
import { SignInCard, SignInPage } from './signIn/parts.tsx';

const PATIENCE_MS = 60_000;
const LOOK_MS = 2_000;

/** Shown while the phone opens its data. The first time this takes some seconds. */
export function Starting() {
  const log = useLateLog();
  return (
    <SignInPage>
      <SignInCard title="Opening your shop…">
        <p className="text-ink-2" role="status">
          {log
            ? 'This takes longer than usual. Leave this page open: Orvek may be updating the data on this phone. If it stays like this, screenshot it and send it to the developer.'
            : 'The first time, this takes a moment.'}
        </p>
        {log && <pre className="mt-4 text-xs whitespace-pre-wrap wrap-anywhere text-ink-2">{log}</pre>}
      </SignInCard>
    </SignInPage>
  );
}

/** The log of the start, shown only if it takes long. */
function useLateLog(): string | undefined {
  const [log, setLog] = useState<string>();
  useEffect(() => {
    const read = () => setLog(globalThis.__orvekBootLog?.join('\n'));
    let timer = setTimeout(() => {
      read();
      timer = setInterval(read, LOOK_MS);
    }, PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return log;
}
