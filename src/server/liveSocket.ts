import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { type Announcement, CLOSE_NEW_SIGN_IN } from '../domain/topics.ts';

const PING_INTERVAL = 30_000;

/**
 * Tells open pages which topics have changed, so that they fetch them again. Each message looks up the account of the
 * session, because the browser may have been unbound since the page connected.
 */
export class LiveSocket {
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: 1024 });
  readonly #browsers = new Map<WebSocket, string>();
  readonly #orvekAccountIdOf: (sessionId: string) => number | undefined;
  readonly #pings: NodeJS.Timeout;
  /** Connections that have not answered the last ping. */
  #silent = new Set<WebSocket>();

  constructor(orvekAccountIdOf: (sessionId: string) => number | undefined) {
    this.#orvekAccountIdOf = orvekAccountIdOf;
    this.#pings = setInterval(() => this.#dropSilent(), PING_INTERVAL).unref();
  }

  /** Opens the socket of a page. `headers` are sent with the response that opens it. */
  connect(request: IncomingMessage, connection: Duplex, head: Buffer, sessionId: string, headers: string[]): void {
    const addHeaders = (answer: string[]) => answer.push(...headers);
    this.#server.on('headers', addHeaders);
    this.#server.handleUpgrade(request, connection, head, (socket) => {
      this.#browsers.set(socket, sessionId);
      socket.on('error', () => socket.terminate());
      socket.on('close', () => this.#browsers.delete(socket));
      socket.on('pong', () => this.#silent.delete(socket));
    });
    this.#server.off('headers', addHeaders);
  }

  /**
   * Closes the sockets of a session that was signed out or got a new id. Its pages connect again and notice the change.
   * This also cuts off somebody who has planted the old cookie (session fixation).
   */
  drop(formerId: string): void {
    for (const [socket, sessionId] of this.#browsers) {
      if (sessionId === formerId) socket.close(CLOSE_NEW_SIGN_IN);
    }
  }

  announce(orvekAccountId: number, topic: Announcement): void {
    const message = JSON.stringify({ event: topic });
    for (const [socket, sessionId] of this.#browsers) {
      if (this.#orvekAccountIdOf(sessionId) === orvekAccountId) socket.send(message);
    }
  }

  close(): void {
    clearInterval(this.#pings);
    for (const socket of this.#browsers.keys()) socket.terminate();
  }

  /**
   * Ends connections that did not answer the last ping, because a broken one may stay open for long. The pings also
   * keep proxies from closing idle ones.
   */
  #dropSilent(): void {
    for (const socket of this.#silent) socket.terminate();
    this.#silent = new Set(this.#browsers.keys());
    for (const socket of this.#silent) socket.ping();
  }
}
