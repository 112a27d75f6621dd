import { expect, test } from 'vitest';
import { pay } from '../../domain/payroll/people.fixtures.ts';
import { monthlyPayrollReport } from './monthlyPayrollReport.ts';
import { readPaper } from './testing.ts';
import { timeRecordPages } from './timeRecord.ts';

const paid = (userName: string, periodStartBucket: string, periodEndBucket: string) => ({
  ...pay({}),
  userName,
  periodStartBucket,
  periodEndBucket,
});
const month = paid('Ana', '2026-10-01', '2026-10-31');
const week = paid('Ben "Boy" </style>', '2026-10-16', '2026-10-22');

test('the payroll report covers all of its periods, even if they overlap', () => {
  const report = readPaper(monthlyPayrollReport({ asOf: '2026-10-20T02:00:00Z', items: [month, week] }));
  expect(report.join('\n')).toContain('Oct 1, 2026 – Oct 31, 2026As of October 20, 2026');
});

test('each page of a time record has the name of the person, even one with quotes or HTML', () => {
  const papers = timeRecordPages([{ item: month }, { item: week }]);
  expect(papers).toMatch(/@page person0 .*"Ana /);
  expect(papers).toMatch(/@page person1 .*"Ben \\22 Boy\\22 {2}\\3c \\2f style\\3e /);
});
