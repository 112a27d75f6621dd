import { customersTable, customerLedgerTable as t, usersTable } from '../../database/schema/index.ts';
import { findBySyncId, findRow, insertRow } from '../frame/changes.ts';
import { knownChoice, optionalText } from '../frame/fields.ts';
import { assertSaneMoney } from '../frame/moneyGuard.ts';
import { findActiveFundOnDevice, findUsersOpenFund } from '../frame/openFunds.ts';
import { isWrongPassword } from '../frame/passwords.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { readRegister, refuseForeignRegister } from '../register/registerRecords.ts';
import { ledgerRecord } from './customerRecords.ts';

/** Records what a customer pays off their debt. The staff member who takes the money signs with their own password. */
export async function takePayment(req: RouteRequest, customerId: string | undefined) {
  const { body } = req;
  const amount = Number(typeof body.amount === 'object' ? Number.NaN : body.amount);
  if (!(amount > 0 && Number.isFinite(amount))) refuse(400, 'Amount must be greater than 0.');
  assertSaneMoney(amount, 'Amount');
  const paymentMethod =
    knownChoice(['cash', 'ewallet'])(body.paymentMethod) ?? refuse(400, "Payment method must be 'cash' or 'ewallet'.");
  const cashier = await findAcceptingStaff(req);

  return req.transaction(async (work) => {
    const customer = (await findRow(work, customersTable, customerId)) ?? refuse(404, 'Customer not found');
    const syncId = optionalText(body.syncId) ?? undefined;
    const entry =
      (await findBySyncId(work, t, syncId)) ??
      (await insertRow(
        work,
        t,
        {
          syncId,
          customerId: customer.id,
          type: 'payment',
          amount: String(amount),
          paymentMethod,
          ewalletProvider: optionalText(body.ewalletProvider),
          ewalletRef: optionalText(body.ewalletRef),
          note: optionalText(body.note),
          cashierId: cashier.id,
          cashierName: cashier.fullName || cashier.username,
          deviceId: await deviceOfDrawer(work, optionalText(body.deviceId)),
        },
        { payload: (payment) => ({ ...payment, customer }) },
      ));
    return { ...ledgerRecord(entry), orderRefNumber: null, orderVoidedAt: null };
  });
}

/**
 * The device in whose drawer the money is. The request names it, but it can't name the open register of somebody else,
 * who would be short, nor an unused device while the person has a register, because no close would include the money.
 */
async function deviceOfDrawer(work: Work, deviceId: string | null): Promise<string | null> {
  const { orvekAccountId: tenantId, session } = work;
  const register = deviceId ? await findActiveFundOnDevice(work, { tenantId, deviceId }) : undefined;
  if (register) return register.userId === session.userId ? deviceId : refuseForeignRegister();
  const own = await findUsersOpenFund(work, { tenantId, userId: session.userId! });
  return own ? (await readRegister(work, own.id)).deviceId : deviceId;
}

/** Anybody who works here may take money, but only with their own password. */
async function findAcceptingStaff(req: RouteRequest) {
  const { acceptedByCashierId, cashierPassword } = req.body;
  if (!acceptedByCashierId || !cashierPassword) {
    refuse(400, 'Cashier accepting the payment and their password are required.');
  }
  const cashier = await findRow(req, usersTable, Number(acceptedByCashierId));
  if (!cashier || (await isWrongPassword(req, cashier, cashierPassword))) refuse(401, 'Invalid cashier or password.');
  return cashier;
}
