import { useRegisterGate } from '../../register/gate.ts';
import { Button, toast } from '../../ui/index.ts';
import { useShiftEwallet } from './payment/methods.ts';
import { changeTerminal, type Terminal } from './terminal.ts';

/** What a register does besides selling. */
interface RegisterAction {
  label: string;
  dialog: Terminal['dialog'];
  /** Why it can't be done now. */
  obstacle: string | false;
}

export function useRegisterActions() {
  const { canTransact, blockReason } = useRegisterGate();
  const { accounts, state } = useShiftEwallet();
  const blocked = !canTransact && `${blockReason}.`;
  const payInOut: RegisterAction = { label: 'Pay In/Out', dialog: 'payInOut', obstacle: blocked };
  const load: RegisterAction = {
    label: 'Load',
    dialog: 'prepaidLoad',
    obstacle: blocked || (state !== 'open' && 'No e-wallet account open — use Pay In to add one'),
  };
  const handOff: RegisterAction | false = accounts.length > 0 && {
    label: 'Hand Off',
    dialog: 'handOff',
    obstacle: blocked,
  };
  return { payInOut, load, handOff };
}

export function startAction({ dialog, obstacle }: RegisterAction) {
  if (obstacle) toast(obstacle);
  else changeTerminal({ dialog });
}

export function RegisterActions() {
  const { payInOut, load, handOff } = useRegisterActions();
  return (
    <div className="grid auto-cols-fr grid-flow-col gap-1.5">
      {[payInOut, load, handOff].map(
        (action) =>
          action && (
            <Button
              key={action.label}
              className="h-9! px-0! text-xs!"
              obstacle={action.obstacle}
              onClick={() => startAction(action)}
            >
              {action.label}
            </Button>
          ),
      )}
    </div>
  );
}
