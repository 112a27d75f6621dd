import { formatDateTime } from '../../../domain/dates.ts';
import { nameInitials } from '../../../domain/people.ts';
import type { RemittanceTransaction } from '../../../domain/register/remittance.ts';
import { ewalletAccountLabel, type PosSettings } from '../../../domain/store/settings.ts';
import { Button, Dialog, EmojiText } from '../../ui/index.ts';
import { RemittanceDirectionBadge, RemittanceStatusBadge, RemittanceSums } from './parts.tsx';

/** The details of a remittance. */
export function RemittanceDetail({
  transaction,
  settings,
  onPrint,
  onEdit,
  onDelete,
  onClose,
}: {
  transaction: RemittanceTransaction;
  settings?: PosSettings;
  onPrint: () => void;
  /** Only for admins. */
  onEdit?: () => void;
  onDelete?: () => void;
  onClose: () => void;
}) {
  const { txnNumber, direction, platform, status, notes, createdAt } = transaction;
  return (
    <Dialog
      title={txnNumber}
      onClose={onClose}
      foot={
        <div className="flex w-full flex-wrap justify-end gap-2 phone:*:flex-1">
          {onDelete && (
            <Button kind="dangerQuiet" onClick={onDelete}>
              Delete
            </Button>
          )}
          {onEdit && (
            <Button className="mr-auto phone:mr-0" onClick={onEdit}>
              Edit
            </Button>
          )}
          <Button onClick={onClose}>Close</Button>
          <Button kind="main" className="phone:basis-full" onClick={onPrint}>
            Print Receipt
          </Button>
        </div>
      }
    >
      <p className="mb-3 flex flex-wrap items-center gap-x-2 text-ink-2">
        <RemittanceDirectionBadge direction={direction} />
        <b className="font-semibold text-ink">{platform}</b>
        <span className="money">{formatDateTime(createdAt)}</span>
        <RemittanceStatusBadge status={status} />
      </p>
      <dl>
        {factsOf(transaction, settings).map(
          ([label, fact]) =>
            fact && (
              <div key={label} className="flex justify-between gap-4 border-b border-line py-1.5 last:border-0">
                <dt className="text-ink-2">{label}</dt>
                <dd className="text-right font-medium wrap-anywhere">
                  <EmojiText>{fact}</EmojiText>
                </dd>
              </div>
            ),
        )}
      </dl>
      <RemittanceSums remittance={transaction} total="Total Collected" className="mt-3" />
      {notes && <p className="mt-3 whitespace-pre-line text-ink-2 wrap-anywhere">Notes: {notes}</p>}
    </Dialog>
  );
}

function factsOf(transaction: RemittanceTransaction, settings?: PosSettings): [string, string | null | undefined][] {
  const { customerPaymentMethod, cashierName, ewalletAccountSyncId, deviceId } = transaction;
  const account = settings?.ewalletAccounts.find(({ id }) => id === ewalletAccountSyncId);
  return [
    ['Sender', transaction.senderName],
    ['Sender Contact', transaction.senderContact],
    ['Recipient', transaction.recipientName],
    ['Recipient Contact', transaction.recipientContact],
    ['Account / No.', transaction.recipientAccount],
    ['Customer Paid Via', customerPaymentMethod === 'ewallet' ? '📱 E-Wallet' : '💵 Cash'],
    ['Reference No.', transaction.referenceNumber],
    ['Cashier', cashierName && nameInitials(cashierName)],
    [
      'E-Wallet Acct',
      account ? ewalletAccountLabel(account) : ewalletAccountSyncId && `${ewalletAccountSyncId.slice(0, 8)}…`,
    ],
    ['Device', deviceId?.slice(0, 8).toUpperCase()],
  ];
}
