import { useEffect, useState } from 'react';

const POLL_MS = 3000;

/** How the phone's engine is doing, read again every few seconds and when news have come; nothing in a browser. */
export function useEngineState() {
  const [state, setState] = useState(readEngine);
  useEffect(() => {
    if (!globalThis.__orvekOffline) return;
    const readAgain = () => setState(readEngine());
    const timer = setInterval(readAgain, POLL_MS);
    addEventListener('orvek:pull-complete', readAgain);
    return () => {
      clearInterval(timer);
      removeEventListener('orvek:pull-complete', readAgain);
    };
  }, []);
  return state && { ...state, readAgain: () => setState(readEngine()) };
}

function readEngine() {
  const engine = globalThis.__orvekOffline;
  return (
    engine && {
      pull: engine.getPullState(),
      push: engine.getPushState(),
      engineError: engine.engineError,
      pageError: engine.pageError,
      recoveryReason: engine.getDbRecovered(),
    }
  );
}
