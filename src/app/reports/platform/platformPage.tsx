import { useQuery } from '@tanstack/react-query';
import { instantOn, shopFormat } from '../../../domain/dates.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { PlatformStats } from '../../../domain/reports/platformStats.ts';
import { get } from '../../shell/api.ts';
import { Page } from '../../shell/page.tsx';
import { Bar, Card, type Column, Empty, Figures, Loading, PageHead, refusalMessage, Table } from '../../ui/index.ts';

/** The e-mail domain of test accounts, which the list leaves out. */
const TEST_DOMAIN = import.meta.env.VITE_TEST_ACCOUNT_DOMAIN;

/** The businesses on this server, for the person who runs it. */
export default function PlatformPage() {
  const { data, error } = useQuery({
    queryKey: ['platform-stats'],
    queryFn: () => get<PlatformStats>('/api/platform/stats'),
    retry: false,
    staleTime: 60_000,
  });
  return (
    <Page>
      <PageHead
        title="Platform"
        note="Cross-tenant business numbers and marketing-site traffic. Visible only to you."
      />
      {data && <Numbers stats={data} />}
      {!data && error && (
        <Empty title="Not available">{refusalMessage(error) || "This page isn't available here."}</Empty>
      )}
      {!data && !error && <Loading />}
    </Page>
  );
}

function Numbers({ stats }: { stats: PlatformStats }) {
  const isTest = ({ email }: PlatformStats['accounts'][number]) => !!TEST_DOMAIN && email.endsWith(`@${TEST_DOMAIN}`);
  const accounts = stats.accounts.filter((account) => !isTest(account));
  const hidden = stats.accounts.length - accounts.length;
  const byDay = (entries: readonly { day: string; count: number }[]): Row[] =>
    entries.map(({ day, count }) => ({ label: shortDay(day), count }));
  const pair = 'grid grid-cols-2 items-start gap-3 phone:grid-cols-1';
  return (
    <>
      <Figures
        page
        figures={[
          ['Accounts', String(accounts.length)],
          ['Staff users', String(stats.totalStaff)],
          ['Active devices', String(stats.activeDevices)],
          ['Orders (7d)', stats.orders7d.toLocaleString()],
          ['Orders (30d)', stats.orders30d.toLocaleString()],
          ['Pageviews (30d)', stats.pageviews30d.toLocaleString()],
        ]}
      />
      <div className={pair}>
        <Bars title="Orders, last 30 days" rows={byDay(stats.dailyOrders)} none="No orders in this period." />
        <Bars title="Website pageviews, last 30 days" rows={byDay(stats.dailyPageviews)} none={NO_VIEWS} />
        <Bars
          title="Top pages, last 30 days"
          rows={stats.topPaths.map(({ path, count }) => ({ label: path, count }))}
          none={NO_VIEWS}
        />
        <Bars
          title="Top referrers, last 30 days"
          rows={stats.topReferrers.map(({ referrer, count }) => ({ label: referrer, count }))}
          none={NO_VIEWS}
        />
      </div>
      <Card
        title="Accounts"
        beside={hidden > 0 && <span className="text-sm text-ink-3">+{countOf(hidden, 'test account')} hidden</span>}
      >
        <Table
          label="Accounts"
          rows={accounts}
          rowKey={({ id }) => id}
          columns={columns}
          className="wide:max-h-96"
          empty={null}
        />
      </Card>
      <Bars
        title="New accounts by week"
        rows={stats.weeklySignups.map(({ week, count }) => ({ label: shortDay(week), count }))}
      />
    </>
  );
}

const NO_VIEWS = 'No pageviews logged yet.';
const signedUp = shopFormat('en-PH', { year: 'numeric', month: 'short', day: 'numeric' });
const columns: Column<PlatformStats['accounts'][number]>[] = [
  {
    name: 'Business',
    width: '1fr',
    names: true,
    cell: ({ businessName }) => <b className="font-semibold">{businessName}</b>,
  },
  { name: 'Email', width: '1fr', phone: 'below', cell: ({ email }) => email },
  {
    name: 'Signed up',
    width: '12rem',
    phone: 'amount',
    cell: ({ createdAt }) => (
      <span className="money font-normal text-ink-2">{signedUp.format(new Date(createdAt))}</span>
    ),
  },
];

const monthAndDay = shopFormat('en-PH', { month: 'short', day: 'numeric' });

/** "Mar 1", from a day or an instant. */
const shortDay = (text: string) => monthAndDay.format(text.length === 10 ? instantOn(text) : new Date(text));

interface Row {
  label: string;
  count: number;
}

function Bars({ title, rows, none }: { title: string; rows: readonly Row[]; none?: string }) {
  const most = Math.max(1, ...rows.map(({ count }) => count));
  return (
    <Card title={title}>
      <ul className="space-y-1.5 px-4 pb-4 text-sm phone:px-3">
        {rows.map(({ label, count }) => (
          <li key={label} className="grid grid-cols-[minmax(4rem,8rem)_1fr_3.5rem] items-center gap-3">
            <span className="truncate text-ink-2">{label}</span>
            <Bar share={count / most} />
            <span className="money text-right font-medium">{count.toLocaleString()}</span>
          </li>
        ))}
        {rows.length === 0 && <li className="text-ink-3">{none}</li>}
      </ul>
    </Card>
  );
}
