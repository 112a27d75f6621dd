/*
 * Reads a snapshot of the engine from a global object, again on a timer and after each
 * `orvek:pull-complete` event. Without an engine, no timer or listener is set up.
 */
import { useEffect, useState } from 'react';

const POLL_MS = 3000;

/** The state of the phone's engine, updated every few seconds. Undefined on other devices. */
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
  // `readAgain` lets a caller update the state at once, without waiting for the next poll.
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
