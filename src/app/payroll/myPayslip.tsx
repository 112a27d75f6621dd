/*
 * Shows a person the period, days worked and salary of their current pay, and opens their time
 * record or payslip on request. The first item from usePayOfPerson feeds both the figures and the
 * opened paper. Without an item, the buttons are left out and a text says that the pay is not set
 * up.
 */
import { useState } from 'react';
import { formatMoney } from '../../domain/money.ts';
import { formatDateRange } from '../../domain/period.ts';
import { useSettings } from '../store/api.ts';
import { Button, Card, Loaded } from '../ui/index.ts';
import { usePayOfPerson } from './api.ts';
import { PayslipModal, TimeRecordModal } from './payslipModal.tsx';

/** What a person has earned so far in the current pay period. */
export function MyPayslip({ userId, positionName }: { userId: number; positionName?: string }) {
  const pay = usePayOfPerson(userId);
  const { data: settings } = useSettings();
  // The component sits in an object because a state setter calls any function it is given. With
  // setPaper(PayslipModal), React would run the component as an updater and store its result. Both
  // modals have to accept the same props.
  const [Paper, setPaper] = useState<{ modal: typeof PayslipModal }>();
  // Undefined while the pay loads and also when the list is empty. The text about missing pay is
  // inside Loaded, so it is meant for the second case.
  const item = pay.data?.items[0];
  return (
    <Card
      title="My Payslip"
      beside={
        item && (
          <>
            <Button size="small" onClick={() => setPaper({ modal: TimeRecordModal })}>
              Time Record
            </Button>
            <Button size="small" onClick={() => setPaper({ modal: PayslipModal })}>
              Payslip
            </Button>
          </>
        )
      }
    >
      <Loaded query={pay} failed="Couldn't load your pay">
        {() =>
          item ? (
            <dl className="grid grid-cols-[auto_auto_auto] justify-between gap-x-6 gap-y-2 border-t border-line px-4 py-3 phone:grid-cols-2 phone:px-3">
              {[
                ['Period:', formatDateRange(item.periodStartBucket, item.periodEndBucket), 'phone:col-span-2'],
                ['Days worked:', item.daysInPeriod],
                ['Salary:', formatMoney(item.salary), 'text-good'],
              ].map(([label, value, look]) => (
                <div key={label} className={String(look ?? '')}>
                  <dt className="text-xs font-medium text-ink-2">{label}</dt>
                  <dd className="money text-base font-semibold">{value}</dd>
                </div>
              ))}
            </dl>
          ) : (
            <p className="border-t border-line px-4 py-4 text-ink-2 phone:px-3">
              Your pay hasn't been set up yet — ask your admin.
            </p>
          )
        }
      </Loaded>
      {Paper && item && (
        <Paper.modal item={item} settings={settings} positionName={positionName} onClose={() => setPaper(undefined)} />
      )}
    </Card>
  );
}
