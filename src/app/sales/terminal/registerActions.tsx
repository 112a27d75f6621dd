import { ewalletObstacle } from '../../register/ewalletAccounts.ts';
import { useRegisterGate } from '../../register/gate.ts';
import { getDeviceId } from '../../shell/api.ts';
import { useSettings } from '../../store/api.ts';
import { Badge, Button, toast } from '../../ui/index.ts';
import { usePendingCarts } from '../api.ts';
import { useShiftEwallet } from './payment/methods.ts';
import { changeTerminal, type Terminal, useTerminal } from './terminal.ts';

/** An action of the register besides a sale, such as paying cash in or out. */
interface RegisterAction {
  label: string;
  dialog: Terminal['dialog'];
  /** Why the action isn't possible now. */
  obstacle: string | false | undefined;
  title?: string;
  /** The number of sent carts that no till has accepted yet. */
  waiting?: number;
}

export function useRegisterActions() {
  const { canTransact, blockReason } = useRegisterGate();
  const { accounts, state } = useShiftEwallet();
  const blocked = !canTransact && `${blockReason}.`;
  const payInOut: RegisterAction = { label: 'Pay In/Out', dialog: 'payInOut', obstacle: blocked };
  const load: RegisterAction = {
    label: 'Load',
    dialog: 'prepaidLoad',
    obstacle: blocked || ewalletObstacle(state),
  };
  const handOff: RegisterAction | false = accounts.length > 0 && {
    label: 'Hand Off',
    dialog: 'handOff',
    obstacle: blocked,
  };
  return { payInOut, load, handOff };
}

/** The action that sends the cart to another till. False if no register is open or the shop has no other till. */
function useTransferAction(): RegisterAction | false {
  const deviceId = getDeviceId();
  const isOpen = useRegisterGate().ownFund !== null;
  const isEmpty = useTerminal(({ cart }) => cart.length === 0);
  const { data: pending = [] } = usePendingCarts(isOpen);
  const others = useSettings().data?.knownDevices.some(({ id }) => id !== deviceId);
  return (
    isOpen &&
    !!others && {
      label: 'Transfer',
      dialog: 'transferCart',
      obstacle: isEmpty && 'Add items to cart first',
      title: "Send this cart to another device's Hold area",
      waiting: pending.filter(({ sourceDeviceId }) => sourceDeviceId === deviceId).length,
    }
  );
}

export function startAction({ dialog, obstacle }: RegisterAction) {
  if (obstacle) toast(obstacle);
  else changeTerminal({ dialog });
}

export function RegisterActions() {
  const { payInOut, load, handOff } = useRegisterActions();
  const transfer = useTransferAction();
  const { canTransact } = useRegisterGate();
  if (!canTransact) return null;
  return (
    <div className="flex flex-wrap gap-1 *:flex-auto max-three:enlarged:contents">
      {[payInOut, load, handOff, transfer].map(
        (action) =>
          action && (
            <Button
              key={action.label}
              className="h-9! px-0! text-xs!"
              obstacle={action.obstacle}
              title={action.title}
              onClick={() => startAction(action)}
            >
              {action.label} {action.waiting ? <Badge tone="Amber">{action.waiting}</Badge> : null}
            </Button>
          ),
      )}
    </div>
  );
}
