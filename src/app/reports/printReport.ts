import { printHtml } from '../print/printHtml.ts';
import { toast } from '../ui/index.ts';

export const printReport = (paper: string) => printHtml(paper, () => toast('The report did not print.'));
