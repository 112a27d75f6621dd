import { payslipDocument } from '../print/payslip.ts';
import type { StaffPaper } from '../print/staffPaper.ts';
import { timeRecordDocument } from '../print/timeRecord.ts';
import { StaffPaperDialog } from './paperDialog.tsx';

interface Props extends StaffPaper {
  onClose: () => void;
}

/** What somebody is paid for a period, to print. */
export const PayslipModal = ({ onClose, ...paper }: Props) => (
  <StaffPaperDialog title="Payslip" paper={paper} documentOf={payslipDocument} onClose={onClose} />
);

/** When they were there, without a word about money. */
export const TimeRecordModal = ({ onClose, ...paper }: Props) => (
  <StaffPaperDialog title="Time Record" paper={paper} documentOf={timeRecordDocument} onClose={onClose} />
);
