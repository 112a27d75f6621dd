import { useQuery } from '@tanstack/react-query';
import { Bell, X } from 'lucide-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import {
  clearReminders,
  type Dismissals,
  type NotificationItem,
  withoutCleared,
} from '../../domain/reports/reminders.ts';
import { apiErrorMessage, Button, cx, Dialog, ErrorLine, Popover } from '../ui/index.ts';
import { ApiError, get } from './api.ts';
import { useMenu } from './menu.ts';
import { TopButton } from './topButton.tsx';

const REFETCH_MS = 300_000;
const DISMISSED = 'orvek_dismissed_notifications';

/** The reminders of this week, without those that were cleared on this device. */
export function useReminders() {
  const { data: all = [], error } = useQuery({
    queryKey: ['notifications'],
    queryFn: fetchNotifications,
    refetchInterval: REFETCH_MS,
    refetchOnWindowFocus: 'always',
  });
  // Leave out reminders that lead to a screen which this person may not open.
  const menu = useMenu();
  const data = all.filter(({ link }) => menu.some(({ path }) => path === link));
  const [dismissals, setDismissals] = useState(readDismissedNotifications);
  return {
    items: withoutCleared(data, dismissals),
    /** The text for an empty list. */
    nothing: data.length
      ? 'All caught up — cleared reminders return if they become overdue.'
      : 'Nothing due in the next 7 days.',
    error: all.length ? null : error,
    clear(items: readonly NotificationItem[]) {
      // Another tab may have cleared some, too.
      const changed = clearReminders(items, { ...dismissals, ...readDismissedNotifications() });
      setDismissals(changed);
      writeDismissedNotifications(changed);
    },
  };
}

export type Reminders = ReturnType<typeof useReminders>;

async function fetchNotifications(): Promise<NotificationItem[]> {
  try {
    return await get<NotificationItem[]>('/api/notifications');
  } catch (error) {
    // Older servers have no reminders.
    if (error instanceof ApiError && error.status === 404) return [];
    throw error;
  }
}

/** The bell in the top bar. On the phone it is an entry of the user menu. */
export function NotificationBell() {
  const reminders = useReminders();
  const [open, setOpen] = useState(false);
  const trigger = (
    <TopButton title="Notifications" aria-label={nameOfBell(reminders)} className="relative">
      <Bell className="size-4.5" />
      <ReminderCount {...reminders} />
    </TopButton>
  );
  return (
    <Popover trigger={trigger} label="Notifications" open={open} onOpenChange={setOpen} className="w-96! p-0!">
      <div className="flex min-h-12 items-center justify-between border-b border-line py-2 pr-2 pl-4">
        <h2 className="font-semibold">Notifications</h2>
        <ClearAll {...reminders} />
      </div>
      <ReminderList {...reminders} onLeave={() => setOpen(false)} />
    </Popover>
  );
}

export function NotificationSheet({ reminders, onClose }: { reminders: Reminders; onClose: () => void }) {
  return (
    <Dialog title="Notifications" beside={<ClearAll {...reminders} />} onClose={onClose}>
      <div className="-mx-4 -mb-5 border-t border-line">
        <ReminderList {...reminders} onLeave={onClose} />
      </div>
    </Dialog>
  );
}

/** The name of a bell for screen readers, with the number that `ReminderCount` shows on it. */
export const nameOfBell = ({ items }: Pick<Reminders, 'items'>) =>
  items.length ? `Notifications: ${items.length}` : 'Notifications';

/** The number on the corner of the bell. */
export function ReminderCount({ items }: Pick<Reminders, 'items'>) {
  if (!items.length) return null;
  const isUrgent = items.some(({ severity }) => severity === 'urgent');
  return (
    <span
      className={cx(
        'money absolute top-0.5 right-0 rounded-full px-1 text-xs leading-4 font-semibold phone:top-1.5 phone:right-1.5',
        isUrgent ? 'bg-danger text-surface' : 'bg-accent text-on-accent',
      )}
    >
      {items.length > 9 ? '9+' : items.length}
    </span>
  );
}

function ClearAll({ items, clear }: Reminders) {
  if (!items.length) return null;
  return (
    <Button kind="quiet" size="small" onClick={() => clear(items)}>
      Clear all
    </Button>
  );
}

function ReminderList({ items, nothing, error, clear, onLeave }: Reminders & { onLeave: () => void }) {
  const [, goTo] = useLocation();
  if (error) {
    return (
      <div className="p-4">
        <ErrorLine>{apiErrorMessage(error)}</ErrorLine>
      </div>
    );
  }
  if (!items.length) return <p className="px-4 py-6 text-center text-sm text-ink-2">{nothing}</p>;
  return items.map((item) => (
    <div key={item.id} className="flex items-start border-b border-line last:border-0 hover:bg-surface-2">
      <button
        type="button"
        className="flex min-w-0 flex-1 gap-3 py-3 pl-4 text-left text-sm"
        onClick={() => {
          onLeave();
          goTo(item.link);
        }}
      >
        <span
          className={cx('mt-1.5 size-2 shrink-0 rounded-full', item.severity === 'urgent' ? 'bg-danger' : 'bg-amber')}
        />
        <span className="min-w-0 wrap-anywhere">
          <span className="block font-medium">{item.title}</span>
          <span className="block text-xs text-ink-2 tabular-nums">{item.detail}</span>
        </span>
      </button>
      <Button
        kind="quiet"
        title="Clear this notification"
        aria-label="Clear this notification"
        className="m-1.5 size-8 p-0! phone:size-10"
        onClick={() => clear([item])}
      >
        <X className="size-4" />
      </Button>
    </div>
  ));
}

function readDismissedNotifications(): Dismissals {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(DISMISSED) ?? '{}');
    if (!(stored instanceof Object) || Array.isArray(stored)) return {};
    return Object.fromEntries(Object.entries(stored).filter(([, at]) => typeof at === 'number'));
  } catch {
    return {};
  }
}

function writeDismissedNotifications(dismissals: Dismissals) {
  try {
    localStorage.setItem(DISMISSED, JSON.stringify(dismissals));
  } catch {
    // The cleared reminders only appear again later.
  }
}
