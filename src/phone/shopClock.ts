import { readStored, store } from './session.ts';

/** By how many milliseconds the store server was found to be before this device. */
interface Difference {
  /** By the time that never goes back, which counts go by: after a jump of the server's clock it is ahead of that. */
  ahead: number;
  /** By the clock that people see. */
  behind: number;
}

/**
 * The clock of the store server, as far as a phone can tell. What is sold here is compared by it with what is counted
 * elsewhere.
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

  /** By how many milliseconds the device's own clock is behind. */
  get behind(): number {
    return this.#known.behind;
  }

  /** To be called when the server is asked; what this gives is then told the times that the server has answered. */
  compare(): (steadyTime: number, clockTime: number) => void {
    const asked = this.#own();
    return (steadyTime, clockTime) => {
      const answered = this.#own();
      // The server has read its clock somewhere on the way: only what can't be the way is a difference.
      const differenceTo = (time: number, known: number) => Math.min(Math.max(known, time - answered), time - asked);
      const { ahead, behind } = this.#known;
      this.#known = { ahead: differenceTo(steadyTime, ahead), behind: differenceTo(clockTime, behind) };
      this.#keep(this.#known);
    };
  }
}

const KEY = 'orvek.offline.clock';

export const storedClock = (): ShopClock => new ShopClock(readStored<Difference>(KEY), (known) => store(KEY, known));
