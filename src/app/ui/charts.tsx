import { BarChart3, ChartLine } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { formatMoney, formatSignedMoney } from '../../domain/money.ts';
import { formatAxisMoney, niceAxisStep } from '../../domain/reports/chartAxis.ts';
import { cx, look } from './classes.ts';

/** One series of a chart, with an amount for each label. */
export interface Series {
  name: string;
  tone: keyof typeof tones;
  amounts: readonly number[];
}
const tones = {
  cash: { square: 'bg-cash', fill: 'fill-cash', line: 'stroke-cash', text: 'text-good!' },
  ewallet: { square: 'bg-ewallet', fill: 'fill-ewallet', line: 'stroke-ewallet', text: 'text-amber!' },
};

interface ChartProps {
  /** The name of the chart for screen readers. */
  title: string;
  series: readonly Series[];
  labels: readonly string[];
  /** Other texts for the axis, for example months while the tooltip shows the days. */
  axis?: readonly string[];
  height?: number;
  /** Formats the amounts in the tooltip. */
  write?: (amount: number) => string;
}

/**
 * A chart of amounts over days or hours, as stacked bars or as lines. `ChartForm` switches between them, `Legend`
 * explains the colours. The tooltip follows the pointer, a tap, and the arrow keys.
 *
 *     <Chart form={form} title="Daily Revenue" labels={days} series={[{ name: 'Cash', tone: 'cash', amounts }]} />
 */
export function Chart({ form, ...rest }: ChartProps & { form: ChartKind }) {
  return form === 'bars' ? <BarsChart {...rest} /> : <LinesChart {...rest} />;
}
export type ChartKind = 'bars' | 'lines';

/** Stacked bars, with their sums above them if there are only a few. */
function BarsChart({ series, labels, write = formatMoney, ...rest }: ChartProps) {
  const sums = labels.map((_, at) => series.reduce((sum, { amounts }) => sum + (amounts[at] ?? 0), 0));
  return (
    <Plot
      {...rest}
      labels={labels}
      most={Math.max(0, ...sums)}
      tell={(at) => write(sums[at] ?? 0)}
      drawing={({ y, column, pointed }) =>
        labels.map((_, at) => {
          let under = 0;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: labels can repeat
            <g key={at} className={cx(at === pointed && 'opacity-75')}>
              {series.map(({ name, tone, amounts }) => {
                const foot = y(under);
                under += amounts[at] ?? 0;
                return (
                  <rect
                    key={name}
                    x={`${column * (at + 0.14)}%`}
                    width={`${column * 0.72}%`}
                    y={y(under)}
                    height={Math.max(0, foot - y(under))}
                    className={tones[tone].fill}
                  />
                );
              })}
            </g>
          );
        })
      }
    >
      {({ y, column, pointed }) => (
        <>
          {labels.length <= 12 &&
            sums.map(
              (sum, at) =>
                sum > 0 &&
                (pointed === undefined || Math.abs(at - pointed) > 1) && (
                  <span
                    // biome-ignore lint/suspicious/noArrayIndexKey: labels can repeat
                    key={at}
                    className={cx(look.chartAmount, labels.length > 7 && 'phone:hidden')}
                    style={{ left: `${column * (at + 0.5)}%`, top: y(sum) }}
                  >
                    <Sum of={sum} />
                  </span>
                ),
            )}
          {pointed !== undefined && (sums[pointed] ?? 0) > 0 && (
            <div
              className={cx(look.chartTip, '-translate-x-1/2 -translate-y-full text-center')}
              style={{
                left: over(column * (pointed + 0.5), widthOf(write(sums[pointed] ?? 0))),
                top: Math.max(y(sums[pointed] ?? 0) - 6, 38),
              }}
            >
              {labels[pointed]}
              <b className="block text-sm font-semibold">{write(sums[pointed] ?? 0)}</b>
            </div>
          )}
        </>
      )}
    </Plot>
  );
}

/** A line for each series. Their names are hidden while the tooltip shows them. */
function LinesChart({ series, labels, write = formatMoney, ...rest }: ChartProps) {
  const isTold = (at: number | undefined): at is number =>
    at !== undefined && series.some(({ amounts }) => (amounts[at] ?? 0) > 0);
  return (
    <Plot
      {...rest}
      labels={labels}
      most={Math.max(0, ...series.flatMap(({ amounts }) => amounts))}
      tell={(at) => series.map(({ name, amounts }) => `${name} ${write(amounts[at] ?? 0)}`).join(', ')}
      drawing={({ y, column, pointed, height }) => (
        <>
          {pointed !== undefined && (
            <line
              x1={`${column * (pointed + 0.5)}%`}
              x2={`${column * (pointed + 0.5)}%`}
              y2={height}
              className="stroke-ink-3"
              shapeRendering="crispEdges"
            />
          )}
          <svg aria-hidden="true" width="100%" height={height} viewBox={`0 0 100 ${height}`} preserveAspectRatio="none">
            {series.toReversed().map(({ name, tone, amounts }) => (
              <polyline
                key={name}
                points={amounts.map((amount, at) => `${column * (at + 0.5)},${y(amount)}`).join(' ')}
                className={tones[tone].line}
                fill="none"
                strokeWidth="2"
                strokeLinejoin="round"
                strokeLinecap="round"
                vectorEffect="non-scaling-stroke"
              />
            ))}
          </svg>
          {series.toReversed().map(({ name, tone, amounts }) =>
            amounts.map((amount, at) => (
              <circle
                // biome-ignore lint/suspicious/noArrayIndexKey: labels can repeat
                key={name + at}
                cx={`${column * (at + 0.5)}%`}
                cy={y(amount)}
                r={at === pointed ? 5 : 3}
                className={tones[tone].fill}
              />
            )),
          )}
        </>
      )}
    >
      {({ y, column, pointed }) =>
        isTold(pointed) ? (
          <div
            className={look.chartTip}
            style={{
              top: 0,
              ...(pointed < labels.length / 2
                ? { left: `calc(${column * (pointed + 0.5)}% + 10px)` }
                : { right: `calc(${100 - column * (pointed + 0.5)}% + 10px)` }),
            }}
          >
            {labels[pointed]}
            {series.map(({ name, tone, amounts }) => (
              <span key={name} className="flex items-center gap-1.5 text-sm leading-5 phone:text-xs">
                <span
                  className={cx(
                    'size-2 forced-color-adjust-none rounded-full ring-1 ring-surface/60',
                    tones[tone].square,
                  )}
                />{' '}
                {name}
                <b className="ml-auto pl-2 font-semibold">{write(amounts[pointed] ?? 0)}</b>
              </span>
            ))}
          </div>
        ) : (
          series.map(({ name, tone, amounts }) => {
            const highest = Math.max(0, ...amounts);
            if (highest === 0) return null;
            return (
              <span
                key={name}
                className={cx(look.chartAmount, 'mt-[-7px] font-semibold', tones[tone].text)}
                style={{ left: over(column * (amounts.indexOf(highest) + 0.5), widthOf(name, 7)), top: y(highest) }}
              >
                {name}
              </span>
            );
          })
        )
      }
    </Plot>
  );
}

interface Drawing {
  /** The distance of an amount from the top, in pixels. */
  y: (amount: number) => number;
  /** The width of one label's column, in per cent. */
  column: number;
  pointed: number | undefined;
  height: number;
}

/**
 * The axes and the pointer of a chart. The SVG uses per cent horizontally, and its texts are HTML, so that they keep
 * their size at any width.
 */
function Plot({
  title,
  labels,
  axis = labels,
  height = 168,
  most,
  tell,
  drawing,
  children,
}: Pick<ChartProps, 'title' | 'labels' | 'axis' | 'height'> & {
  most: number;
  /** The amounts at a label, for screen readers. */
  tell: (at: number) => string;
  drawing: (drawing: Drawing) => ReactNode;
  children: (drawing: Drawing) => ReactNode;
}) {
  const [pointed, setPointed] = useState<number>();
  const step = niceAxisStep(most);
  const top = step * Math.max(1, Math.ceil(most / step));
  const ticks = Array.from({ length: Math.round(top / step) + 1 }, (_, at) => at * step);
  const y = (amount: number) => height - (amount / top) * height;
  const column = 100 / labels.length;
  const drawn = { y, column, pointed, height };
  const named = naming(labels.length);

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Start from the focused label, because the pointer may rest on another one.
    const parts = [...event.currentTarget.querySelectorAll('button')];
    const now = parts.findIndex((part) => part.contains(document.activeElement));
    const last = parts.length - 1;
    const at = { ArrowRight: now + 1, ArrowLeft: now - 1, Home: 0, End: last }[event.key];
    if (at === undefined) return;
    event.preventDefault();
    parts[Math.max(0, Math.min(last, at))]?.focus();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: no fields are grouped here
    <div role="group" aria-label={title} className={look.chart} style={{ height }} onKeyDown={onKeyDown}>
      <svg aria-hidden="true" className="absolute inset-0 size-full overflow-visible">
        {ticks.map((tick) => (
          <line
            key={tick}
            x2="100%"
            y1={y(tick)}
            y2={y(tick)}
            className={tick ? 'stroke-line' : 'stroke-line-strong'}
            shapeRendering="crispEdges"
          />
        ))}
        {drawing(drawn)}
      </svg>
      {ticks.map((tick) => (
        <span key={tick} aria-hidden="true" className={look.chartTick} style={{ top: y(tick) }}>
          {formatAxisMoney(tick)}
        </span>
      ))}
      {axis.map((label, at) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: labels can repeat
          key={at}
          aria-hidden="true"
          className={cx(look.chartLabel, named(at))}
          style={{ left: `${column * (at + 0.5)}%` }}
        >
          {label}
        </span>
      ))}
      <div aria-hidden="true">{children(drawn)}</div>
      {labels.map((label, at) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: labels can repeat
          key={at}
          type="button"
          aria-label={`${label}: ${tell(at)}`}
          // Tab skips the others, arrow keys reach them.
          tabIndex={at === (pointed ?? 0) ? 0 : -1}
          className="absolute inset-y-0 cursor-default! rounded-sm"
          style={{ left: `${column * at}%`, width: `${column}%` }}
          onPointerEnter={() => setPointed(at)}
          onPointerLeave={({ pointerType }) => pointerType === 'mouse' && setPointed(undefined)}
          onFocus={() => setPointed(at)}
          onBlur={() => setPointed(undefined)}
        />
      ))}
    </div>
  );
}

/** Hides labels if there are many, but never the last one. */
function naming(count: number) {
  const wide = count > 24 ? Math.ceil(count / 12) : 1;
  const phone = count > 14 ? Math.max(4, Math.ceil(count / 7)) : count > 7 ? 2 : 1;
  return (at: number) => {
    const left = count - 1 - at;
    return cx(
      left > 0 && (at % wide > 0 || left < wide - 1) && 'wide:hidden',
      left > 0 && (at % phone > 0 || left < phone - 1) && 'phone:hidden',
    );
  };
}

/** CSS: the centre of a box over `at` per cent, moved if needed so that the box stays within the chart. */
const over = (at: number, width: number) => `clamp(${width / 2}px, ${at}%, calc(100% - ${width / 2}px))`;
const widthOf = (text: string, letter = 8) => text.length * letter + 20;

/** The sum above a bar: rounded, on the phone shortened like the amounts of the axis. */
function Sum({ of }: { of: number }) {
  return (
    <>
      <span className="phone:hidden">{formatSignedMoney(Math.round(of)).slice(0, -'.00'.length)}</span>
      <span className="wide:hidden">{formatAxisMoney(of)}</span>
    </>
  );
}

/** The colours of a chart with their names. */
export function Legend({ series }: { series: readonly Pick<Series, 'name' | 'tone'>[] }) {
  return series.map(({ name, tone }) => (
    <span key={name} className={look.legend}>
      <span className={cx('size-3 forced-color-adjust-none rounded-sm', tones[tone].square)} /> {name}
    </span>
  ));
}

/** Switches a chart between bars and lines: `<ChartForm form={form} onChange={setForm} />` */
export function ChartForm({ form, onChange }: { form: ChartKind; onChange: (form: ChartKind) => void }) {
  const button = (kind: ChartKind, label: string, Icon: typeof ChartLine) => (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={form === kind}
      className={cx(look.segment, look.period, 'px-2.5!')}
      onClick={() => onChange(kind)}
    >
      <Icon className="size-4" aria-hidden="true" />
    </button>
  );
  return (
    <div className={look.segments}>
      {button('bars', 'Bar chart', BarChart3)}
      {button('lines', 'Line chart', ChartLine)}
    </div>
  );
}

/** One bar for each month with its amount: `<TrendChart months={[['Jul', 31240]]} />` */
export function TrendChart({ months }: { months: readonly (readonly [month: string, amount: number])[] }) {
  const most = Math.max(1, ...months.map(([, amount]) => Math.abs(amount)));
  return (
    <div className="grid auto-cols-fr grid-flow-col items-end gap-3 text-center text-xs phone:gap-2">
      {months.map(([month, amount], at) => {
        const last = at === months.length - 1;
        return (
          <div key={month} title={formatMoney(amount)}>
            <div className={cx('money mb-1', amount < 0 ? 'text-danger' : 'text-ink-2', last && 'font-semibold')}>
              <Sum of={amount} />
            </div>
            <div
              className={cx(
                'forced-color-adjust-none rounded-t-sm',
                amount < 0 ? 'bg-danger' : last ? 'bg-good' : 'bg-ink-3/45',
              )}
              style={{ height: Math.max(0.02, Math.abs(amount) / most) * 96 }}
            />
            <div className={cx('border-t border-line-strong pt-1.5', last ? 'font-semibold text-ink' : 'text-ink-3')}>
              {month}
            </div>
          </div>
        );
      })}
    </div>
  );
}

const parts = ['bg-good', 'bg-ewallet', 'bg-info', 'bg-violet', 'bg-danger', 'bg-ink-3'];

/** A bar that shows the parts of a sum, with their names and amounts: `<SharesBar shares={[['Payroll', 51240]]} />` */
export function SharesBar({ shares }: { shares: readonly (readonly [name: string, amount: number])[] }) {
  const sum = shares.reduce((total, [, amount]) => total + amount, 0) || 1;
  return (
    <div>
      <div aria-hidden="true" className="flex h-4 gap-px overflow-hidden rounded-sm forced-color-adjust-none">
        {shares.map(([name, amount], at) => (
          <span
            key={name}
            title={`${name} ${formatMoney(amount)}`}
            className={parts[at % parts.length]}
            style={{ width: `${(amount / sum) * 100}%` }}
          />
        ))}
      </div>
      <ul className="mt-3 grid grid-cols-2 gap-x-6 gap-y-1.5 text-sm phone:grid-cols-1">
        {shares.map(([name, amount], at) => (
          <li key={name} className="flex items-center gap-2">
            <span className={cx('size-2.5 shrink-0 forced-color-adjust-none rounded-sm', parts[at % parts.length])} />
            <span className="min-w-0 truncate text-ink-2" title={name}>
              {name}
            </span>
            <span className="money ml-auto font-medium">{formatMoney(amount)}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
