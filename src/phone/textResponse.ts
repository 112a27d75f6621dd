/**
 * A JSON answer that stays a text, because it never leaves the page. Converting a large catalogue to bytes and back
 * would hold up the till.
 */
export class TextResponse extends Response {
  readonly #text: string;

  constructor(text: string, status: number, headers: Iterable<[string, string]> = []) {
    const bytes = new ReadableStream<Uint8Array>(
      {
        pull(controller) {
          controller.enqueue(new TextEncoder().encode(text));
          controller.close();
        },
      },
      // The bytes are made only if somebody reads them.
      { highWaterMark: 0 },
    );
    super(bytes, { status, headers: [['content-type', 'application/json'], ...headers] });
    this.#text = text;
  }

  override async text(): Promise<string> {
    return this.#text;
  }

  // biome-ignore lint/suspicious/noExplicitAny: as the platform declares it
  override async json(): Promise<any> {
    return JSON.parse(this.#text);
  }
}
