/*
 * Shows the account's devices as a list of rows, or a loading text or a failure message until the
 * list has arrived. Loaded data wins over an error, so a list that is already there stays visible
 * if a later request fails. The list keeps which row has a form open, and each row gets its part
 * of that state as an `Editing` pair.
 */
import { useState } from 'react';
import type { PairedDevice } from '../../../domain/store/devices.ts';
import { ErrorLine, FormCard, Notice, refusalMessage } from '../../ui/index.ts';
import { useDevices, useIsPhilippine, useSettings } from '../api.ts';
import { DeviceRow, type Editing } from './deviceRow.tsx';

/** The card with the phones, computers and browsers that have signed in to the account, without removed ones. */
export function PairedDevicesCard() {
  const { data, error } = useDevices();
  return (
    <FormCard
      name="Devices"
      help="Every phone, PC, or browser that's signed in to this account."
      className="settings-devices-card"
    >
      {data ? <DeviceList devices={data} /> : error ? <NotListed error={error} /> : <p className="late">Loading…</p>}
    </FormCard>
  );
}

function NotListed({ error }: { error: Error }) {
  const reason = refusalMessage(error, 'unknown error');
  // On a phone, tell where the list can be found.
  return /web app/i.test(reason) ? (
    <Notice>
      <div className="space-y-2">
        <p>{reason}</p>
        <p>
          If you have only this phone, open the address of the tills in its browser. There you can remove a lost phone.
        </p>
      </div>
    </Notice>
  ) : (
    <ErrorLine>{`Couldn't load devices: ${reason}`}</ErrorLine>
  );
}

function DeviceList({ devices }: { devices: PairedDevice[] }) {
  const isPhilippine = useIsPhilippine();
  const { data: settings } = useSettings();
  // While the settings are loading they are undefined, so outside the Philippines the registration
  // form isn't offered until a template other than 'orvek' is known.
  const issuesInvoices = isPhilippine || (settings !== undefined && settings.receiptTemplate !== 'orvek');
  // Holding one id for each kind of form means that opening a form in one row closes the same kind
  // in another. A name form and a registration form can be open together.
  const [named, setNamed] = useState<number>();
  const [registered, setRegistered] = useState<number>();

  if (devices.length === 0) return <p className="text-ink-3">No devices paired yet.</p>;
  // Turns the shared id into an open flag and a setter for one row. With id 7 open, row 7 gets
  // true and row 8 false; closing sets the id to undefined.
  const editingOf = (id: number, open: number | undefined, setOpen: (id?: number) => void): Editing => ({
    open: id === open,
    setOpen: (open) => setOpen(open ? id : undefined),
  });
  return (
    <ul className="-my-3 divide-y divide-line">
      {devices.map((device) => (
        <DeviceRow
          key={device.id}
          device={device}
          nameForm={editingOf(device.id, named, setNamed)}
          registrationForm={issuesInvoices ? editingOf(device.id, registered, setRegistered) : undefined}
        />
      ))}
    </ul>
  );
}
