import type { TourStep } from '../shell/tours/tour.tsx';

export const ATTENDANCE_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.att-tab-strip [role="tablist"]',
    title: 'Get around',
    body: 'Move between the daily overview, staff requests, schedules, payroll, and (for admins) policy settings.',
  },
  {
    target: '.att-pills > *',
    title: 'Pick a date range',
    body: 'Every table and KPI on this tab reacts to this — switch to Today, This Week, This Month, or a custom window.',
  },
  {
    target: '.att-actions',
    title: 'Export & manual entry',
    body: 'Download CSV records for payroll or audits, or manually add a clock-in/out entry if a device was offline.',
  },
  {
    target: '.att-kpi-grid',
    title: "Today's snapshot",
    body: 'On Duty Now, Hours Today, Labor Cost Today, Hours This Week, Open Records, and Estimated Payroll for the selected range.',
  },
  {
    target: '.att-side-grid',
    title: "Who's on duty",
    body: "See exactly who's clocked in right now (and clock them out), plus hours per staff member for the week.",
  },
  {
    target: '.att-log-card',
    title: 'The full log',
    body: 'Every clock-in/out for the selected date range, with search and filters — your source of truth for time records.',
  },
];
