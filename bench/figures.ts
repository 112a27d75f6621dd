/** One line of the result: the work, and the least that the same work could take in the same run. */
export interface Figure {
  name: string;
  took: number;
  beside: number;
  unit: 'ms' | 'KB' | 'per s';
  /** What the bare work is. */
  against: string;
  /** The most that `took` may be of `beside`, or of its unit where there is nothing to compare with. */
  wanted: string;
}

export function print(title: string, figures: Figure[]): void {
  console.log(`\n${title}`);
  for (const { name, took, beside, unit, against, wanted } of figures) {
    const ratio = beside ? `${(took / beside).toFixed(1)} ×` : '';
    const bare = beside ? `${written(beside)} ${unit} ${against}` : against;
    console.log(
      `  ${name.padEnd(46)} ${`${written(took)} ${unit}`.padStart(11)} ${ratio.padStart(8)}  ${bare} (${wanted})`,
    );
  }
}

const written = (value: number) => value.toFixed(value < 10 ? 2 : 0);

/** The middle of the times that `work` takes, in milliseconds, once it is warm. */
export async function median(work: (run: number) => unknown, runs = 200): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs * 1.25; run++) {
    const start = performance.now();
    await work(run);
    times.push(performance.now() - start);
  }
  return times.slice(Math.floor(runs / 4)).sort((a, b) => a - b)[Math.floor(runs / 2)] ?? Number.NaN;
}

/** The same while others do something else again and again. */
export async function medianBeside(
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
