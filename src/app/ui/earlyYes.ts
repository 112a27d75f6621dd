import { useEffect, useState } from 'react';

/**
 * Remembers that somebody confirmed a form while the server was still checking a part of it, and calls `confirm` after
 * the check. If the form has been changed by then, the person must confirm again. `form` holds everything that they
 * have confirmed.
 */
export function useEarlyYes({
  isChecking,
  form,
  confirm,
}: {
  isChecking: boolean;
  form: object;
  confirm: () => void;
}): [isConfirmed: boolean, confirmEarly: () => void] {
  const shown = JSON.stringify(form);
  const [confirmed, setConfirmed] = useState<string>();
  const isConfirmed = confirmed === shown;
  useEffect(() => {
    if (!confirmed || (isConfirmed && isChecking)) return;
    // Forget it at the first change, because somebody who corrects 150 to 1500 types 150 again on the way.
    setConfirmed(undefined);
    if (isConfirmed) confirm();
  });
  return [isConfirmed, () => setConfirmed(shown)];
}
