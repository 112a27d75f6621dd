/*
 * Shows the print, monthly report and delete buttons and runs what they start. Printing fetches
 * the transactions on demand and joins them to the figures that the page passes in. The dialogs
 * share one state value, so at most one is open, and a finished deletion moves that value from
 * 'delete' to 'deleted' to show the result.
 */
import { type ComponentProps, useState } from 'react';
import { type DashboardReport, dashboardReport, ROW_LIMITS } from '../../print/dashboardReport.ts';
import { useAuth } from '../../shell/auth.ts';
import { onlyInBrowser } from '../../store/onlyInBrowser.tsx';
import { apiErrorMessage, Button, type ButtonProps, Dialog, DialogMessage, toast } from '../../ui/index.ts';
import { getTransactions } from '../api.ts';
import { printReport } from '../printReport.ts';
import { DeleteDataDialog } from './deleteDataDialog.tsx';
import { type Month, MonthlyReportDialog } from './monthlyReportDialog.tsx';

/** The buttons that print the dashboard's reports and delete business data. */
export function HeadActions({
  report,
  transactionRequest,
  monthly,
}: {
  /** Undefined until it can be printed. */
  report: Omit<DashboardReport, 'transactions'> | undefined;
  /** The period and the filters of the transactions that the page lists. */
  transactionRequest: Parameters<typeof getTransactions>[0];
  /**
   * The three omitted props are supplied here, because the month and the open dialog are state of
   * this component.
   */
  monthly: Omit<ComponentProps<typeof MonthlyReportDialog>, 'chosen' | 'onChoose' | 'onClose'>;
}) {
  const { may } = useAuth();
  const [isPrinting, setPrinting] = useState(false);
  const [dialog, setDialog] = useState<'monthly' | 'delete' | 'deleted'>();
  // Kept outside the dialog, so the chosen month is still there when the monthly report is opened
  // again.
  const [month, setMonth] = useState<Month>();
  const close = () => setDialog(undefined);

  async function print() {
    // Narrows the type as well: past this line the report is known to be complete.
    if (!report) return;
    setPrinting(true);
    try {
      // Asks again with the page's own period and filters but with the report's row limit, so the
      // printout isn't bound to the rows that the list has loaded.
      const { orders } = await getTransactions({ ...transactionRequest, most: ROW_LIMITS.transactions });
      printReport(dashboardReport({ ...report, transactions: orders }));
    } catch (error) {
      toast(`Couldn't load the transactions. ${apiErrorMessage(error)}`);
    }
    // Reached after a success and after a failure, since the `catch` doesn't throw again. Without
    // it the button would stay at "Printing…".
    setPrinting(false);
  }

  return (
    <div className="flex gap-2 phone:grid phone:w-full phone:grid-cols-3">
      <Action obstacle={!report && 'The figures are still loading.'} busy={isPrinting && 'Printing…'} onClick={print}>
        🖨 Print Report
      </Action>
      <Action onClick={() => setDialog('monthly')}>📄 Monthly Report</Action>
      {may('runTheStore') && (
        <Action
          kind="dangerQuiet"
          title="Sales history (orders, order items, closing reports) is never deleted by this action"
          obstacle={onlyInBrowser('Deleting business data')}
          onClick={() => setDialog('delete')}
        >
          🗑 Delete Data
        </Action>
      )}
      {dialog === 'monthly' && <MonthlyReportDialog {...monthly} chosen={month} onChoose={setMonth} onClose={close} />}
      {dialog === 'delete' && <DeleteDataDialog onDeleted={() => setDialog('deleted')} onClose={close} />}
      {dialog === 'deleted' && (
        <Dialog
          title="Deleted"
          onClose={close}
          foot={
            <Button kind="main" autoFocus data-first onClick={close}>
              OK
            </Button>
          }
        >
          <DialogMessage>
            Business data has been permanently deleted. Your sales history (orders, order items, and closing reports)
            was preserved.
          </DialogMessage>
        </Dialog>
      )}
    </div>
  );
}

/**
 * The props are spread last, so a `className` passed in would replace these classes, not add to
 * them.
 */
const Action = (props: ButtonProps) => <Button className="px-3! phone:h-11! phone:px-1! phone:text-xs!" {...props} />;
