import type { Dispatched } from '../api/frame/dispatcher.ts';

const KEPT = 300;

/**
 * What changes were answered with. Whoever did not hear it asks again under the same name: the change is made once, and
 * answered alike.
 */
export class GivenAnswers {
  readonly #answers = new Map<string, Promise<Dispatched>>();

  async once(name: string, change: () => Promise<Dispatched>): Promise<Dispatched> {
    const given = this.#answers.get(name);
    if (given) return given;
    const answer = change();
    this.#answers.set(name, answer);
    const [oldest = ''] = this.#answers.keys();
    if (this.#answers.size > KEPT) this.#answers.delete(oldest);
    // A refused change was not made, and may be possible the next time.
    if ((await answer).status >= 400) this.#answers.delete(name);
    return answer;
  }
}
