import type { Dispatched } from '../api/frame/dispatcher.ts';
import { JsonText } from '../api/frame/response.ts';

const MOST_ANSWERS = 300;
const LONGEST_ANSWER = 1_000_000;

/**
 * Caches the latest responses to requests that change data. If a response is lost, the page retries with the same
 * request id: the change is applied once, and the retry gets the same response.
 *
 * A response of more than a megabyte is not cached, because hundreds of them would fill the memory. Its retry runs the
 * route again. So a route that may send such a long response must recognize a retry itself, or refuse it.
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
    const result = await answer;
    // A refusal is not cached, because the same change may be possible later.
    if (result.status >= 400 || lengthOf(result) > LONGEST_ANSWER) this.#answers.delete(key);
    return answer;
  }
}

function lengthOf({ body = '' }: Dispatched): number {
  return (body instanceof JsonText ? body.text : JSON.stringify(body)).length;
}
