import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface Settings {
  /** The port of the shop's page. 0 means any free port. */
  port: number;
  /** The port of the page for phones. That page has its own engine and data. */
  phonePort: number;
  /** The network address to listen on. Without it the server listens on all addresses of this computer. */
  host?: string;
  /** The folder with the database and the mails. */
  dataDir: string;
  /** The folder with the built page. `phonePageDir` has the page for phones. */
  pageDir: string;
  phonePageDir: string;
  /** The address at which people open the shop, without a "/" at the end. Links in mails begin with it. */
  publicUrl?: string;
  /** Where phones open the shop. This address begins with https://. */
  phoneUrl?: string;
  /**
   * Whether to trust the x-forwarded headers, which a proxy in front sets: the client's address, the host, and whether
   * HTTPS is used.
   */
  trustProxy: boolean;
  /** "ph" shows the features for Philippine tax invoices. */
  deploymentRegion: 'intl' | 'ph';
  oneDevicePerAccount: boolean;
  legacyPasswordKey: string;
  /** The mail server, as smtp://user:password@host:port. Without one, mails are written to files in the data folder. */
  smtpUrl?: string;
  mailFrom: string;
  /** The email address that gets the problems which users report. */
  supportEmail?: string;
  /** The account of whoever runs the server. */
  operator?: { email: string; password: string };
}

/** An error that keeps the server from starting. Its text says what to do about it. */
export class StartupError extends Error {}

const projectDir = fileURLToPath(new URL('../..', import.meta.url));

export function readServerSettings(env: Environment): Settings {
  const port = portOf('PORT', env.PORT || '8080');
  const smtpUrl = env.SMTP_URL ? smtpUrlOf(env.SMTP_URL) : smtpUrlFrom(env);
  return {
    port,
    phonePort: portOf('PHONE_PORT', env.PHONE_PORT || String(port && port + 1)),
    host: env.HOST || undefined,
    dataDir: resolve(env.DATA_DIR || join(projectDir, 'data')),
    pageDir: join(projectDir, 'dist/page'),
    phonePageDir: join(projectDir, 'dist/phone'),
    publicUrl: env.PUBLIC_URL ? originOf('PUBLIC_URL', env.PUBLIC_URL) : undefined,
    phoneUrl: env.PHONE_URL ? secureOriginOf('PHONE_URL', env.PHONE_URL) : undefined,
    trustProxy: switchOf(env, 'TRUST_PROXY', false),
    deploymentRegion: regionOf(env.DEPLOYMENT_REGION || 'intl'),
    oneDevicePerAccount: switchOf(env, 'ONE_DEVICE_PER_ACCOUNT', false),
    legacyPasswordKey: env.LEGACY_PASSWORD_KEY ?? '',
    smtpUrl,
    mailFrom: env.MAIL_FROM || env.SMTP_FROM || env.SMTP_USER || senderIn(smtpUrl) || 'Orvek <no-reply@localhost>',
    supportEmail: env.SUPPORT_EMAIL || undefined,
    operator: env.OPERATOR_EMAIL ? operatorOf(env.OPERATOR_EMAIL, env.OPERATOR_PASSWORD) : undefined,
  };
}

type Environment = Record<string, string | undefined>;

function switchOf(env: Environment, name: string, otherwise: boolean): boolean {
  const text = env[name]?.trim() ?? '';
  if (!text) return otherwise;
  if (/^(on|yes|true|1)$/i.test(text)) return true;
  if (/^(off|no|false|0)$/i.test(text)) return false;
  throw new StartupError(`${name} "${text}" is neither on nor off. Write on, yes, true or 1, or off, no, false or 0.`);
}

function portOf(name: string, text: string): number {
  const port = Number(text);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new StartupError(`${name} "${text}" is not a port number.`);
  }
  return port;
}

function originOf(name: string, text: string): string {
  if (!/^https?:\/\//.test(text) || !URL.canParse(text)) {
    throw new StartupError(`${name} "${text}" is not an address like https://shop.example.com.`);
  }
  return new URL(text).origin;
}

function secureOriginOf(name: string, text: string): string {
  const origin = originOf(name, text);
  if (!origin.startsWith('https:')) throw new StartupError(`${name} "${text}" must begin with https://.`);
  return origin;
}

function smtpUrlOf(text: string): string {
  if (!isMailServer(text)) {
    throw new StartupError(
      'SMTP_URL is not an address like smtp://user:password@mail.example.com:587. ' +
        'If the password has characters other than letters and digits, set SMTP_HOST, SMTP_USER and SMTP_PASSWORD instead.',
    );
  }
  return text;
}

function isMailServer(text: string): boolean {
  try {
    const { protocol, username, password, hostname, pathname, search, hash } = new URL(text);
    decodeURIComponent(username + password);
    // An "@" after the host means that the password has a "/", "?" or "#", which was taken for the end of the host.
    return /^smtps?:$/.test(protocol) && hostname !== '' && !`${pathname}${search}${hash}`.includes('@');
  } catch {
    return false;
  }
}

/** The user of a mail server, if that is an email address. Many servers refuse mails from any other sender. */
function senderIn(smtpUrl?: string): string | undefined {
  const user = smtpUrl && decodeURIComponent(new URL(smtpUrl).username);
  return user?.includes('@') ? user : undefined;
}

/** Makes the address from SMTP_HOST, SMTP_PORT, SMTP_USER, SMTP_PASSWORD and SMTP_SECURE. */
function smtpUrlFrom(env: Environment): string | undefined {
  const { SMTP_HOST: host, SMTP_USER: user, SMTP_PASSWORD: password = '' } = env;
  if (!host && !user) return undefined;
  const port = portOf('SMTP_PORT', env.SMTP_PORT || '465');
  const login = user ? `${[user, password].map(encodeURIComponent).join(':')}@` : '';
  return `${switchOf(env, 'SMTP_SECURE', true) ? 'smtps' : 'smtp'}://${login}${host || 'localhost'}:${port}`;
}

function operatorOf(email: string, password?: string): Settings['operator'] {
  if (!password) throw new StartupError('OPERATOR_EMAIL needs an OPERATOR_PASSWORD.');
  return { email, password };
}

function regionOf(text: string): 'intl' | 'ph' {
  if (text !== 'intl' && text !== 'ph') {
    throw new StartupError(`DEPLOYMENT_REGION "${text}" is neither "intl" nor "ph".`);
  }
  return text;
}
