import bcryptjs from 'bcryptjs';
import type { Bcrypt, WithBcrypt } from '../api/frame/host.ts';

/**
 * How many passwords are hashed at once. This leaves half of Node's thread pool, which also reads files and compresses
 * answers.
 */
const MOST_AT_ONCE = 2;

/**
 * Hashes passwords, one at a time for each queue. Free places go to the queues in turn, so a long queue doesn't block
 * the others.
 */
export class PasswordQueue {
  readonly #bcrypt: Bcrypt;
  /** The tasks that wait in each queue. A queue that is served moves to the end. */
  readonly #waiting = new Map<string, (() => Promise<void>)[]>();
  readonly #busy = new Set<string>();

  private constructor(bcrypt: Bcrypt) {
    this.#bcrypt = bcrypt;
  }

  /** Loads the binary that hashes in other threads. On a system without one, hashing stops the server for a moment. */
  static async open(): Promise<PasswordQueue> {
    return new PasswordQueue(await import('@node-rs/bcrypt').catch(() => bcryptjs));
  }

  readonly withBcrypt: WithBcrypt = (queue, task) =>
    new Promise((resolve, reject) => {
      const tasks = this.#waiting.get(queue) ?? [];
      tasks.push(() => task(this.#bcrypt).then(resolve, reject));
      this.#waiting.set(queue, tasks);
      this.#startNext();
    });

  #startNext(): void {
    if (this.#busy.size >= MOST_AT_ONCE) return;
    for (const [queue, tasks] of this.#waiting) {
      if (this.#busy.has(queue)) continue;
      const task = tasks.shift()!;
      this.#waiting.delete(queue);
      if (tasks.length > 0) this.#waiting.set(queue, tasks);
      this.#busy.add(queue);
      void task().then(() => {
        this.#busy.delete(queue);
        this.#startNext();
      });
      return;
    }
  }

  /** Drops the tasks that wait, so that the server doesn't go on hashing while it closes. */
  close(): void {
    this.#waiting.clear();
  }
}
