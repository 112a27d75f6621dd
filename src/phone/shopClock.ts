import { readStored, storeObject } from './session.ts';

/** How many milliseconds the store server's two clocks are ahead of this device's clock. */
interface Difference {
  /** The difference of the steady clock, which times stock changes and counts, and may be ahead of the other one. */
  ahead: number;
  /** The difference of the clock that people see on the server. */
  behind: number;
}

/**
 * A phone's estimate of the store server's steady clock. It times the sales made here, so that they can be compared
 * with counts made elsewhere.
 */
export class ShopClock {
  #known: Difference;
  readonly #own: () => number;
  readonly #keep: (known: Difference) => void;

  constructor(
    { ahead = 0, behind = ahead }: Partial<Difference> = {},
    keep: (known: Difference) => void = () => undefined,
    own = Date.now,
  ) {
    this.#known = { ahead, behind };
    this.#keep = keep;
    this.#own = own;
  }

  now(): number {
    return this.#own() + this.#known.ahead;
  }

  /** How many milliseconds this device's clock is behind the one that people see on the server. */
  get behind(): number {
    return this.#known.behind;
  }

  /** Call this when a request is sent, and the returned function with the two times in the server's answer. */
  compare(): (steadyTime: number, clockTime: number) => void {
    const asked = this.#own();
    return (steadyTime, clockTime) => {
      const answered = this.#own();
      // The server read its clock at some moment between request and answer, so the difference lies between these two
      // limits. The known one is kept if it fits.
      const differenceTo = (time: number, known: number) => Math.min(Math.max(known, time - answered), time - asked);
      const { ahead, behind } = this.#known;
      this.#known = { ahead: differenceTo(steadyTime, ahead), behind: differenceTo(clockTime, behind) };
      this.#keep(this.#known);
    };
  }
}

const KEY = 'orvek.offline.clock';

export const loadShopClock = (): ShopClock =>
  new ShopClock(readStored<Difference>(KEY), (known) => storeObject(KEY, known));
