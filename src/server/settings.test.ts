import { expect, test } from 'vitest';
import { readServerSettings, StartupError } from './settings.ts';

test('a switch takes the words that people write, and refuses others', () => {
  const trusts = (word: string) => readServerSettings({ TRUST_PROXY: word }).trustProxy;
  expect(['on', 'Yes', 'true', '1', 'off', 'No', 'false', '0', ''].map(trusts)).toEqual([
    ...Array(4).fill(true),
    ...Array(5).fill(false),
  ]);
  expect(() => trusts('ja')).toThrow('TRUST_PROXY "ja" is neither on nor off. Write on, yes, true or 1');
});

test.each(['a%b', 'a%C3', '12/3', '12#3', '12?3'])(
  'a mail password %s that breaks SMTP_URL is refused there, and can be set separately',
  (password) => {
    expect(() => readServerSettings({ SMTP_URL: `smtp://ana:${password}@mail.example.com:587` })).toThrow(StartupError);
    const { smtpUrl = '' } = readServerSettings({ SMTP_USER: 'ana', SMTP_PASSWORD: password, SMTP_SECURE: 'no' });
    expect(smtpUrl).toMatch(/^smtp:/);
    expect(decodeURIComponent(new URL(smtpUrl).password)).toBe(password);
  },
);
