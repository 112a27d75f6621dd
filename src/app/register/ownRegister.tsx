import { type ReactNode, useEffect } from 'react';
import type { CashFund } from '../../domain/register/register.ts';
import { useRegisterGate } from './gate.ts';

/** For dialogs that work on the own open register: without one, as when it was closed elsewhere, they close. */
export function OwnRegister({ onClose, children }: { onClose: () => void; children: (fund: CashFund) => ReactNode }) {
  const { ownFund, isLoading } = useRegisterGate();
  const isGone = !ownFund && !isLoading;
  useEffect(() => {
    if (isGone) onClose();
  }, [isGone, onClose]);
  return ownFund && children(ownFund);
}
