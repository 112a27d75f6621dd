import { statSync } from 'node:fs';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openMailer } from './mail.ts';
import { readServerSettings } from './settings.ts';

const mail = { to: 'ana@example.com', subject: 'Welcome', text: 'Your code is 123456' };

test('without a mail server each mail is a file that only the server can read', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'orvek-mail-'));
  await openMailer(readServerSettings({ DATA_DIR: dataDir })).send(mail);
  const [name = ''] = await readdir(join(dataDir, 'mail'));
  // Windows has no such modes.
  expect(statSync(join(dataDir, 'mail', name)).mode & 0o777).toBe(process.platform === 'win32' ? 0o666 : 0o600);
  await rm(dataDir, { recursive: true });
});

test('with a mail server each mail is sent to it', async () => {
  const heard: string[] = [];
  const server = createServer((socket) => {
    socket.write('220 ready\r\n');
    socket.on('data', (data) => {
      heard.push(String(data));
      const isText = heard.includes('DATA\r\n');
      socket.write(isText && !/\r\n\.\r\n$/.test(String(data)) ? '354 go on\r\n' : '250 ok\r\n');
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const settings = readServerSettings({ SMTP_URL: `smtp://127.0.0.1:${port}`, MAIL_FROM: 'Shop <shop@example.com>' });
  await openMailer(settings).send(mail);
  server.close();
  expect(heard.join('')).toMatch(/^MAIL FROM:<shop@example.com>/m);
  expect(heard.join('')).toMatch(/^RCPT TO:<ana@example.com>/m);
  expect(heard.join('')).toContain(mail.text);
});

test('the mail server can be set in parts', () => {
  const parts = { SMTP_HOST: 'mail.example.com', SMTP_USER: 'shop@example.com', SMTP_PASSWORD: 'a:b/c' };
  expect(readServerSettings(parts)).toMatchObject({
    smtpUrl: 'smtps://shop%40example.com:a%3Ab%2Fc@mail.example.com:465',
    mailFrom: 'shop@example.com',
  });
  const open = { SMTP_HOST: '127.0.0.1', SMTP_PORT: '25', SMTP_SECURE: 'false', SMTP_FROM: 'Shop <shop@example.com>' };
  expect(readServerSettings(open)).toMatchObject({ smtpUrl: 'smtp://127.0.0.1:25', mailFrom: open.SMTP_FROM });
  expect(readServerSettings({}).smtpUrl).toBeUndefined();
});

test.each([
  ['smtp://shop@example.com:secret@mail.example.com:587', 'shop@example.com'],
  ['smtp://apikey:secret@mail.example.com:587', 'Orvek <no-reply@localhost>'],
])('mails sent through %s come from %s', (SMTP_URL, sender) => {
  expect(readServerSettings({ SMTP_URL }).mailFrom).toBe(sender);
});
