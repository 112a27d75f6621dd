/** The shop's own calendar and clock, wherever its owner is. */
export const SHOP_ZONE = 'Asia/Manila';
/** In summer and in winter. */
const AHEAD_OF_UTC_MS = 8 * 3_600_000;
const OFFSET_MINUTES = -AHEAD_OF_UTC_MS / 60_000;

// What runs in browsers imports this before anything else: formats keep the zone in which they were made.
keepShopZone();
// A laptop that was asleep may wake up in another country. The database of a phone follows with its next start.
globalThis.addEventListener?.('visibilitychange', keepShopZone);

function keepShopZone() {
  // Many computers in the Philippines call it Singapore's.
  const isElsewhere = [0, 6].some((month) => new Date(2026, month).getTimezoneOffset() !== OFFSET_MINUTES);
  if (isElsewhere) leaveDeviceZone();
}

/** From here on dates and their formats answer as on a device that stands in the shop. */
function leaveDeviceZone() {
  const { prototype, parse } = Date;
  const methods = Object.entries(Object.getOwnPropertyDescriptors(prototype));
  for (const [name, { value: inUtc }] of methods.filter(([name]) => /^[gs]etUTC/.test(name))) {
    Object.defineProperty(prototype, name.replace('UTC', ''), {
      value(this: Date, ...parts: number[]) {
        const shifted = new Date(this.getTime() + AHEAD_OF_UTC_MS);
        const answer = inUtc.apply(shifted, parts);
        return name.startsWith('get') ? answer : this.setTime(answer - AHEAD_OF_UTC_MS);
      },
    });
  }
  prototype.getTimezoneOffset = () => OFFSET_MINUTES;

  // Only the texts of programs: of these a day without a time is one of UTC everywhere.
  Date.parse = (text) => parse(/T[\d:.]+$/.test(text) ? `${text}+08:00` : text);
  globalThis.Date = new Proxy(Date, {
    construct(Native, given: Parameters<typeof Date.UTC>, caller) {
      const times =
        given.length > 1
          ? [Date.UTC(...given) - AHEAD_OF_UTC_MS]
          : given.map((time) => (typeof time === 'string' ? Date.parse(time) : time));
      return Reflect.construct(Native, times, caller);
    },
  });
  prototype.constructor = Date;

  type Options = Intl.DateTimeFormatOptions;
  const inShop = (options?: Options) => ({ ...options, timeZone: options?.timeZone ?? SHOP_ZONE });
  for (const name of ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString'] as const) {
    const write = prototype[name];
    prototype[name] = function (locales?: Intl.LocalesArgument, options?: Options) {
      return write.call(this, locales, inShop(options));
    };
  }
  Intl.DateTimeFormat = new Proxy(Intl.DateTimeFormat, {
    construct: (Native, [locales, options]) => new Native(locales, inShop(options)),
    apply: (_, __, [locales, options]) => new Intl.DateTimeFormat(locales, options),
  });
}
