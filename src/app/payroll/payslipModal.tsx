import { payslipDocument } from '../print/payslip.ts';
import type { StaffPaper } from '../print/staffPaper.ts';
import { timeRecordDocument } from '../print/timeRecord.ts';
import { StaffPaperDialog } from './paperDialog.tsx';

interface Props extends StaffPaper {
  onClose: () => void;
}

/** The payslip of a person for a period, to print. */
export const PayslipModal = ({ onClose, ...paper }: Props) => (
  <StaffPaperDialog title="Payslip" paper={paper} documentOf={payslipDocument} onClose={onClose} />
);

/** The time record of a person, without any amounts of money. */
export const TimeRecordModal = ({ onClose, ...paper }: Props) => (
  <StaffPaperDialog title="Time Record" paper={paper} documentOf={timeRecordDocument} onClose={onClose} />
);
