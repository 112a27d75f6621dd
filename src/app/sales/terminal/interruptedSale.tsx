import { formatMoney } from '../../../domain/money.ts';
import { Button, Dialog, DialogMessage } from '../../ui/index.ts';
import { useSentSale } from '../api.ts';
import type { TerminalDialogProps } from './dialogs.ts';
import { describeSale } from './payment/completeSale.ts';
import { startSaleAfterStored, useTerminal } from './terminal.ts';

/**
 * Shown if the phone's window closed while a sale was being stored, or before anybody had seen the result. Looks up
 * whether the sale was stored. If it was not, the cart is back. Also shown if a browser brings back a cart that was paid.
 */
export default function InterruptedSale({ totals, onClose }: TerminalDialogProps) {
  const saleId = useTerminal((terminal) => terminal.saleId);
  const { data, isPending } = useSentSale(saleId);
  if (isPending) return null;
  const order = data?.order;
  const close = order ? startSaleAfterStored : onClose;
  return (
    <Dialog
      title={order ? 'The last sale was saved' : data ? 'The last sale was not saved' : 'Was the last sale saved?'}
      onClose={close}
      onEnter={close}
      foot={
        <Button kind="main" size="large" autoFocus onClick={close}>
          {order ? 'Next Sale' : 'Back to the Cart'}
        </Button>
      }
    >
      <DialogMessage>
        {order ? (
          <>
            Orvek closed during the last sale. Sale {describeSale(order)} was saved. Don't enter it again.
            {order.changeDue ? ` The change was ${formatMoney(order.changeDue)}.` : ''} Its receipt is in Sales History.
          </>
        ) : (
          <>
            {data
              ? `Orvek closed before the sale of ${formatMoney(totals.amountDue)} was saved.`
              : 'Orvek closed during the last sale, and the server does not answer.'}{' '}
            The cart is back. Enter the payment again. The sale will be saved only once.
          </>
        )}
      </DialogMessage>
    </Dialog>
  );
}
