import bcryptjs from 'bcryptjs';
import { expect, test } from 'vitest';
import { PasswordQueue } from './passwordQueue.ts';

// Phones check with one package what the store server has hashed with the other, and the other way round.
test.each([
  ['accents and emojis', 'Señor Niño 密码 😀', 'Señor Nino 密码 😀'],
  ['a NUL', 'abc\0def', 'abc'],
  ['72 bytes', 'x'.repeat(72), 'x'.repeat(71)],
  ['a character across the 72nd byte', `${'x'.repeat(71)}ñ and more`, `${'x'.repeat(71)}z`],
])('server and phones agree on a password with %s', async (_, password, other) => {
  const { withBcrypt } = await PasswordQueue.open();
  await withBcrypt('', async (bcrypt) => {
    const hash = await bcrypt.hash(password, 4);
    for (const stored of [hash, bcryptjs.hashSync(password, 4), hash.replace('$2b$', '$2a$')]) {
      expect([await bcrypt.compare(password, stored), bcryptjs.compareSync(password, stored)]).toEqual([true, true]);
      expect([await bcrypt.compare(other, stored), bcryptjs.compareSync(other, stored)]).toEqual([false, false]);
    }
  });
});
