import { Camera, Check, Info, type LucideIcon, ScanBarcode, TriangleAlert, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { failureTitle, type Greeting, greetingFor } from '../../../domain/attendance/greetings.ts';
import type { AttendanceScanEvent } from '../../../domain/attendance/records.ts';
import { formatDurationMinutes, formatMinutesAgo } from '../../../domain/dates.ts';
import { ApiError } from '../../shell/api.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Avatar,
  Button,
  canCameraScan,
  cx,
  Input,
  intoSight,
  look,
  Notice,
  playRefusal,
  refusalMessage,
  scanBarcodeOnce,
  useIsMobileApp,
  useNow,
  useScans,
} from '../../ui/index.ts';
import { scanAttendanceBadge, useRecentScans } from './api.ts';

/** Clocks staff in or out when they scan their badge. Nobody has to be signed in. */
export function TimeClockPanel({ className }: { className?: string }) {
  const recent = useRecentScans(30_000);
  const [code, setCode] = useState('');
  /** The queue of scanned badges that are not recorded yet. */
  const [badges] = useState(() => new Set<string>());
  const [busy, setBusy] = useState(false);
  const [greeting, greet] = useGreeting();
  const field = useFieldForScans();
  // On a phone, focusing the field would open the keyboard.
  const isPhone = useIsMobileApp();
  // A badge is also recorded while the cursor is in a field of the sign-in form.
  useScans({ wants: isBadge, take: submitBadgeScan });

  async function submitBadgeScan(scanned: string) {
    const badge = scanned.trim();
    setCode('');
    // While one badge is being recorded, others wait in the queue, because people scan one after the other at the end
    // of a shift.
    const isRecording = badges.size > 0;
    if (badge) badges.add(badge);
    if (isRecording || !badge) return;
    setBusy(true);
    for (const next of badges) await recordBadge(next);
    badges.clear();
    setBusy(false);
  }

  async function recordBadge(badge: string) {
    try {
      greet(greetingFor(await scanAttendanceBadge(badge)));
      void refresh('attendanceScanRecent');
    } catch (error) {
      const title = failureTitle(error instanceof ApiError ? error.status : undefined);
      greet({ kind: 'err', title, detail: refusalMessage(error) });
    }
  }

  async function scanByCamera() {
    try {
      await submitBadgeScan((await scanBarcodeOnce()) ?? '');
    } catch (error) {
      greet({ kind: 'err', title: 'Camera scan failed', detail: refusalMessage(error) });
    }
  }

  // The result of a scan is shown even if the recent activity did not load.
  if (recent.error && !greeting) return null;
  return (
    <section aria-label="Time Clock" className={cx(look.card, 'flex flex-col p-6 phone:p-4', className)}>
      <div className="flex items-start gap-3">
        <ScanBarcode className="mt-0.5 size-6 text-ink-2" aria-hidden="true" />
        <div>
          <h2 className="text-lg font-semibold">Time Clock</h2>
          <p className="text-sm text-ink-2">Tap your badge to clock in or clock out</p>
        </div>
      </div>
      <p className="mt-5 mb-1.5 text-sm font-medium text-ink-2">
        {busy ? 'Recording…' : 'Scan your employee barcode now'}
      </p>
      <div className="relative">
        <Input
          ref={field}
          data-takes-scans
          aria-label="Employee barcode"
          className="h-12! text-center font-mono"
          placeholder="[ scanning… ]"
          autoComplete="off"
          spellCheck={false}
          inputMode={isPhone ? 'none' : undefined}
          value={code}
          onChange={setCode}
          onKeyDown={({ key }) => key === 'Enter' && submitBadgeScan(code)}
        />
        {canCameraScan() && (
          <Button
            kind="quiet"
            size="icon"
            className="absolute inset-y-0 right-0.5 my-auto"
            title="Scan with camera"
            aria-label="Scan employee barcode with camera"
            disabled={busy}
            onClick={scanByCamera}
          >
            <Camera className="size-5" aria-hidden="true" />
          </Button>
        )}
      </div>
      <p className="mt-2 text-xs text-ink-3">
        Listening for scanner input · auto-detects <b className="font-semibold text-ink-2">clock in</b> or{' '}
        <b className="font-semibold text-ink-2">clock out</b>
      </p>
      <div role="status">{greeting && <Greeted {...greeting} />}</div>
      <h3 className="mt-6 mb-1 text-xs font-semibold text-ink-2">Recent activity (last 24 hours)</h3>
      <RecentScans events={recent.data?.items ?? []} />
    </section>
  );
}

/** Whether a scan may be a badge. A very short one isn't, because it may be a name that somebody typed fast. */
const isBadge = (code: string) => code.length >= 4;

/** Returns the cursor to the field after each click on an empty part of the page, so that scans arrive in the field. */
function useFieldForScans() {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // Don't take the cursor from a person who is signing in.
    if (document.activeElement?.matches('input') !== true) field.current?.focus({ preventScroll: true });
    const takeFocus = ({ target }: MouseEvent) => {
      // A click on "Logout" arrives here, too, when its button is no longer on the page.
      if (target instanceof Element && target.isConnected && !target.closest('input, button, textarea, select, a'))
        field.current?.focus({ preventScroll: true });
    };
    document.addEventListener('click', takeFocus);
    return () => document.removeEventListener('click', takeFocus);
  }, []);
  return field;
}

const SHOWN_MS = { ok: 4500, info: 4500, warning: 10_000, err: 5000 };

function useGreeting(): [Greeting | undefined, (greeting: Greeting) => void] {
  const [greeting, greet] = useState<Greeting>();
  useEffect(() => {
    if (!greeting) return;
    const timer = setTimeout(() => greet(undefined), SHOWN_MS[greeting.kind]);
    return () => clearTimeout(timer);
  }, [greeting]);
  function greetAloud(next: Greeting) {
    greet(next);
    // People walk on after a scan without reading the answer, so they have to hear that it needs attention.
    if (SIGNS[next.kind].tone !== 'Good' && !next.isSilent) playRefusal();
  }
  return [greeting, greetAloud];
}

const SIGNS: Record<Greeting['kind'], { tone: 'Good' | 'Amber' | 'Danger'; icon: LucideIcon }> = {
  ok: { tone: 'Good', icon: Check },
  info: { tone: 'Amber', icon: Info },
  warning: { tone: 'Amber', icon: TriangleAlert },
  err: { tone: 'Danger', icon: X },
};

function Greeted({ kind, title, detail }: Greeting) {
  const { tone, icon: Icon } = SIGNS[kind];
  return (
    <Notice tone={tone} className="mt-4">
      <Icon className="mt-0.5 size-5 shrink-0" aria-hidden="true" />
      <div ref={intoSight} className="min-w-0 wrap-anywhere">
        <b className="block text-base font-semibold">{title}</b>
        {detail}
      </div>
    </Notice>
  );
}

function RecentScans({ events }: { events: readonly AttendanceScanEvent[] }) {
  useNow(60_000);
  if (events.length === 0) return <p className="py-2 text-sm text-ink-3">No clock-ins yet today.</p>;
  return (
    <ul className="divide-y divide-line">
      {events.map(({ userId, userName, action, eventAt, durationMinutes }) => {
        const isArrival = action === 'clock_in';
        return (
          <li key={`${userId} ${eventAt}`} className="flex items-center gap-3 py-2">
            <Avatar name={userName} tone={isArrival ? 'Accent' : 'Amber'} />
            <span className="min-w-0 flex-1 truncate font-medium">{userName}</span>
            <span className="text-right text-xs">
              <span className={cx('block font-semibold', isArrival ? 'text-good' : 'text-amber')}>
                {isArrival ? '→ Clocked In' : '← Clocked Out'}
              </span>
              <span className="money text-ink-3">
                {formatMinutesAgo(eventAt)}
                {!isArrival && durationMinutes !== null && ` · ${formatDurationMinutes(durationMinutes)}`}
              </span>
            </span>
          </li>
        );
      })}
    </ul>
  );
}
