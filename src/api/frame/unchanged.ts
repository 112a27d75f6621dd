import type { Announcement } from '../../domain/topics.ts';
import type { Handler } from './router.ts';

/**
 * Answers 304 if the browser's cached copy is still current, because nothing was announced under these topics since.
 * The version is read before the rows, so that no cached copy is taken for newer than it is.
 */
export function answerIfCached(...topics: Announcement[]): Handler {
  return function unchangedCopy(req, res, next) {
    const version = req.host.versionOf?.(req.orvekAccountId, topics);
    if (version === undefined) return next();
    const tag = `W/"${version}"`;
    res.setHeader('etag', tag);
    res.setHeader('cache-control', 'private, no-cache');
    return req.header('if-none-match') === tag ? res.status(304).end() : next();
  };
}

/** Cache versions by topic, for a host whose database nobody else writes to. */
export class TopicVersions {
  readonly #start = Date.now().toString(36);
  readonly #counts = new Map<string, number>();

  /** Gives a topic a new version. Call this with each announcement. */
  raise(orvekAccountId: number, topic: Announcement): void {
    const key = `${orvekAccountId} ${topic}`;
    this.#counts.set(key, (this.#counts.get(key) ?? 0) + 1);
  }

  of(orvekAccountId: number, topics: readonly Announcement[]): string {
    const counts = topics.map((topic) => this.#counts.get(`${orvekAccountId} ${topic}`) ?? 0);
    return [this.#start, orvekAccountId, ...counts].join('.');
  }
}
