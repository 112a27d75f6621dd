import type { RouteRequest } from './request.ts';
import type { RouteResponse } from './response.ts';

/**
 * Runs the rest of a route's chain. It resolves when the chain has ended, so that a guard can also look at the answer.
 */
export type Next = () => Promise<void>;
/** One step of a route's chain: it answers, or calls `next`, or throws. */
export type Handler = (req: RouteRequest, res: RouteResponse, next: Next) => unknown;

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE' | 'ALL';
type Route = { method: Method; path: string; handlers: Handler[] };
type Mount = { prefix: string; middlewares: Handler[]; router: RouterShim };

export interface FlatRoute {
  method: Method;
  path: string;
  regex: RegExp;
  keys: string[];
  /** Guards of the enclosing mounts, outermost first, then the route's own steps. */
  chain: Handler[];
}

export class RouterShim {
  readonly routes: Route[] = [];
  readonly mounts: Mount[] = [];
  readonly globalMw: Handler[] = [];

  get = (path: string, ...handlers: Handler[]) => this.#add('GET', path, handlers);
  post = (path: string, ...handlers: Handler[]) => this.#add('POST', path, handlers);
  put = (path: string, ...handlers: Handler[]) => this.#add('PUT', path, handlers);
  patch = (path: string, ...handlers: Handler[]) => this.#add('PATCH', path, handlers);
  delete = (path: string, ...handlers: Handler[]) => this.#add('DELETE', path, handlers);
  all = (path: string, ...handlers: Handler[]) => this.#add('ALL', path, handlers);

  #add(method: Method, path: string, handlers: Handler[]): this {
    this.routes.push({ method, path, handlers });
    return this;
  }

  /**
   * Mounts a router, optionally under a prefix and behind guards. Guards alone, without a prefix, apply to all routes
   * of this router.
   */
  use(...parts: (string | Handler | RouterShim)[]): this {
    const prefix = typeof parts[0] === 'string' ? parts[0] : undefined;
    const middlewares = parts.filter((part) => typeof part === 'function');
    const router = parts.find(isRouter);
    if (router) {
      this.mounts.push({ prefix: prefix ?? '', middlewares, router });
    } else if (prefix !== undefined) {
      console.error(`[router] guards for "${prefix}" were given without a router: they protect nothing`);
      this.mounts.push({ prefix, middlewares, router: Router() });
    } else {
      this.globalMw.push(...middlewares);
    }
    return this;
  }

  flatten(prefix = '', inherited: Handler[] = []): FlatRoute[] {
    const base = [...inherited, ...this.globalMw];
    return [
      ...this.routes.map(({ method, path, handlers }) => {
        const full = joinPaths(prefix, path);
        return { method, path: full, ...compilePath(full), chain: [...base, ...handlers] };
      }),
      ...this.mounts.flatMap((mount) =>
        mount.router.flatten(joinPaths(prefix, mount.prefix), [...base, ...mount.middlewares]),
      ),
    ];
  }
}

export function Router(): RouterShim {
  return new RouterShim();
}

export function isRouter(value: unknown): value is RouterShim {
  return value instanceof RouterShim;
}

export function compilePath(pattern: string): { regex: RegExp; keys: string[] } {
  const keys: string[] = [];
  const trimmed = pattern === '/' ? pattern : pattern.replace(/\/+$/, '');
  const source = trimmed
    .split('/')
    .map((segment) => {
      if (segment.startsWith(':')) {
        keys.push(segment.slice(1));
        return '([^/]+)';
      }
      if (segment === '*') {
        keys.push('wildcard');
        return '(.*)';
      }
      return segment.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
    })
    .join('/');
  return { regex: new RegExp(source === '/' || source === '' ? '^/?$' : `^${source}/?$`), keys };
}

export function joinPaths(prefix: string, path: string): string {
  const rest = path === '/' ? '' : path.startsWith('/') ? path : `/${path}`;
  return (prefix.replace(/\/+$/, '') + rest || '/').replace(/\/{2,}/g, '/');
}
