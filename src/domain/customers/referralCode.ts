/** The characters of a code. Those that look alike, such as O and 0, are left out. */
const CODE_LETTERS = 'ABCDEFGHJKMNPQRSTVWXYZ23456789';

/** A code that a customer can pass on to friends: "MARIACRU-7KQ2". */
export function generateReferralCode(name: string): string {
  const base = name
    .toUpperCase()
    .replace(/[^A-Z]/g, '')
    .slice(0, 8);
  const letter = () => CODE_LETTERS[Math.floor(Math.random() * CODE_LETTERS.length)];
  return `${base || 'REF'}-${Array.from({ length: 4 }, letter).join('')}`;
}
