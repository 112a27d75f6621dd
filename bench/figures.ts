/** One line of the result: a task, and the least that it could take, measured in the same run. */
export interface Figure {
  name: string;
  took: number;
  baseline: number;
  unit: 'ms' | 'KB' | 'per s';
  /** What `baseline` was measured with, or a note on the figure. */
  against: string;
  /** The limit for `took`: "3 ×" is three times `baseline`. Without a `baseline` it is an amount, such as "16 ms". */
  wanted: string;
}

export function print(title: string, figures: Figure[]): void {
  console.log(`\n${title}`);
  for (const { name, took, baseline, unit, against, wanted } of figures) {
    const ratio = baseline ? `${(took / baseline).toFixed(1)} ×` : '';
    const bare = baseline ? `${written(baseline)} ${unit} ${against}` : against;
    console.log(
      `  ${name.padEnd(46)} ${`${written(took)} ${unit}`.padStart(11)} ${ratio.padStart(8)}  ${bare} (${wanted})`,
    );
  }
}

const written = (value: number) => value.toFixed(value < 10 ? 2 : 0);

/** The median time of `work` in milliseconds. The first runs only warm up. */
export async function median(work: (run: number) => unknown, runs = 200): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs * 1.25; run++) {
    const start = performance.now();
    await work(run);
    times.push(performance.now() - start);
  }
  return times.slice(Math.floor(runs / 4)).sort((a, b) => a - b)[Math.floor(runs / 2)] ?? Number.NaN;
}

/** The median time of `work` while the others run again and again. */
export async function medianUnderLoad(
  others: readonly (() => Promise<unknown>)[],
  work: (run: number) => unknown,
  runs?: number,
): Promise<number> {
  let isOver = false;
  const busy = others.map(async (other) => {
    while (!isOver) await other();
  });
  const time = await median(work, runs);
  isOver = true;
  await Promise.all(busy);
  return time;
}
