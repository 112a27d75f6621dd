import { useState } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { getDeviceId } from '../../shell/api.ts';
import { refresh } from '../../shell/queries.ts';
import { useSettings } from '../../store/api.ts';
import { Field, FormDialog, Input, Select } from '../../ui/index.ts';
import { createCartTransfer } from '../api.ts';
import { startNewSale, useTerminal } from './terminal.ts';

/** Sends the current cart to another till. */
export default function TransferCartDialog({ onClose }: { onClose: () => void }) {
  const deviceId = getDeviceId();
  const { cart, orderDiscPct } = useTerminal((terminal) => terminal);
  const devices = useSettings().data?.knownDevices ?? [];
  const [targetDeviceId, setTarget] = useState('');
  const [note, setNote] = useState('');
  const ownName = devices.find(({ id }) => id === deviceId)?.name;
  const shortId = deviceId.slice(0, 8).toUpperCase();

  async function send(syncId: string) {
    await createCartTransfer({
      syncId,
      sourceDeviceId: deviceId,
      sourceDeviceName: ownName ?? shortId,
      targetDeviceId,
      items: cart.map(({ cartKey, ...item }) => item),
      discountPct: orderDiscPct,
      note: note.trim() || null,
    });
    startNewSale();
    await refresh('pending-carts');
  }

  return (
    <FormDialog
      title="Transfer Cart"
      act="Send Cart"
      doing="Sending…"
      obstacle={!targetDeviceId && 'Choose the device that gets this cart.'}
      save={send}
      onClose={onClose}
    >
      <div className="space-y-4">
        <p className="text-sm text-ink-2">
          Send your {countOf(cart.length, 'item')} to another device. The cart will appear automatically in that
          device’s <b className="font-semibold text-ink">Hold area</b> — the cashier there just presses Hold (F5) to
          retrieve it.
        </p>
        <Field label="Target Device" hint={`This device: ${shortId}${ownName ? ` — ${ownName}` : ''}`}>
          <Select
            options={[
              { value: '', label: '— Select a device —' },
              ...devices.filter(({ id }) => id !== deviceId).map(({ id, name }) => ({ value: id, label: name })),
            ]}
            value={targetDeviceId}
            onChange={setTarget}
          />
        </Field>
        <Field label="Note (optional)">
          <Input maxLength={200} placeholder="e.g. Customer moved to front counter" value={note} onChange={setNote} />
        </Field>
        <ul className="max-h-48 divide-y divide-line overflow-y-auto rounded-md border border-line text-sm">
          {cart.map(({ cartKey, qty, name, price }) => (
            <li key={cartKey} className="flex gap-3 px-3 py-2">
              <span className="min-w-0 flex-1">
                {qty}× {name}
              </span>
              <span className="money">{formatMoney(price * qty)}</span>
            </li>
          ))}
          {orderDiscPct > 0 && (
            <li className="flex gap-3 px-3 py-2 text-ink-2">
              <span className="flex-1">Discount {orderDiscPct}%</span> included
            </li>
          )}
        </ul>
      </div>
    </FormDialog>
  );
}
