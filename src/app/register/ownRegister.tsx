import { type ReactNode, useEffect } from 'react';
import type { CashFund } from '../../domain/register/register.ts';
import { useRegisterGate } from './gate.ts';

/** Wraps a dialog that works on the own open register. If the register is closed elsewhere, the dialog closes, too. */
export function OwnRegister({
  onClose,
  children,
}: {
  onClose: () => void;
  children: (register: CashFund) => ReactNode;
}) {
  const { ownFund, isLoading } = useRegisterGate();
  const isGone = !ownFund && !isLoading;
  useEffect(() => {
    if (isGone) onClose();
  }, [isGone, onClose]);
  return ownFund && children(ownFund);
}
