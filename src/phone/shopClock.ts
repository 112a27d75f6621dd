import { readStored, store } from './session.ts';

/**
 * The clock of the store server, as far as a phone can tell. What is sold here is compared by it with what is counted
 * elsewhere.
 */
export class ShopClock {
  #ahead: number;
  readonly #own: () => number;
  readonly #keep: (ahead: number) => void;

  /** `ahead` is by how many milliseconds the server's clock was found to be before. */
  constructor(ahead = 0, keep: (ahead: number) => void = () => undefined, own = Date.now) {
    this.#ahead = ahead;
    this.#keep = keep;
    this.#own = own;
  }

  now(): number {
    return this.#own() + this.#ahead;
  }

  /** By how many milliseconds the device's own clock is behind. */
  get behind(): number {
    return this.#ahead;
  }

  /** To be called when the server is asked; what this gives is then told the time that the server has answered. */
  compare(): (serverTime: number) => void {
    const asked = this.#own();
    return (serverTime) => {
      // The server has read its clock somewhere on the way: only what can't be the way is a difference.
      const [least, most] = [serverTime - this.#own(), serverTime - asked];
      const ahead = Math.min(Math.max(this.#ahead, least), most);
      if (ahead !== this.#ahead) this.#keep(ahead);
      this.#ahead = ahead;
    };
  }
}

const KEY = 'orvek.offline.clock';

export const storedClock = (): ShopClock =>
  new ShopClock(readStored<{ ahead: number }>(KEY).ahead, (ahead) => store(KEY, { ahead }));
