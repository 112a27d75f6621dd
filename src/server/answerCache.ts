import type { Dispatched } from '../api/frame/dispatcher.ts';

const MOST_ANSWERS = 300;

/**
 * Caches the latest responses to requests that change data. If a response is lost, the page retries with the same
 * request id: the change is applied once, and the retry gets the same response.
 */
export class AnswerCache {
  readonly #answers = new Map<string, Promise<Dispatched>>();

  async once(key: string, change: () => Promise<Dispatched>): Promise<Dispatched> {
    const given = this.#answers.get(key);
    if (given) return given;
    const answer = change();
    this.#answers.set(key, answer);
    const [oldest = ''] = this.#answers.keys();
    if (this.#answers.size > MOST_ANSWERS) this.#answers.delete(oldest);
    // A refusal is not cached, because the same change may be possible later.
    if ((await answer).status >= 400) this.#answers.delete(key);
    return answer;
  }
}
