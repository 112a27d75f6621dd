/*
 * Checks that the docs don't mention files or names that are gone from the project. Paths are
 * compared with the files, other code with the words in the sources.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { root } from './folders.mjs';

const folders = ['src', 'e2e', 'bench', 'scripts', 'docs'];
const files = folders.flatMap((folder) => [
  folder,
  ...readdirSync(root + folder, { recursive: true }).map((name) => `${folder}/${name.replaceAll('\\', '/')}`),
]);
const isSource = (file) => /\.(tsx?|mjs|json)$/.test(file);
/**
 * Comments and strings count too, so a name passes as long as it occurs anywhere in a source.
 */
const words = new Set(files.filter(isSource).flatMap((file) => readFileSync(root + file, 'utf8').match(/[\w$-]+/g)));

/** Whether a file or folder exists. Its path may begin anywhere, for example in `src/`. */
const isThere = (path) => files.some((file) => `/${file}`.endsWith(`/${path.replace(/\/$/, '')}`));

const pages = ['architecture.md', 'decisions.md', 'devices.md', 'toolbox.md'];

test.each(pages)('files and names mentioned in docs/%s exist', (page) => {
  const text = readFileSync(`${root}docs/${page}`, 'utf8');
  // The closing backticks must be as many as the opening ones.
  const named = [...text.matchAll(/(`+)(.+?)\1/g)].map(([, , code]) => code);
  const links = [...text.matchAll(/\]\((\w[^):]*)\)/g)].map(([, path]) => path);
  // Fails if the pattern stops finding code, which would otherwise pass unnoticed.
  expect(named.length).toBeGreaterThan(10);
  const isPath = (code) => /^[\w.-]+(\/[\w.-]*)+$|^[\w.-]+\.(tsx?|mjs|json|txt)$/.test(code);
  // For example, `src/server/` is looked up as a path, while `tryBuild()` needs only the word
  // tryBuild.
  const missing = [...named, ...links].filter((code) =>
    isPath(code) ? !isThere(code) : !(code.match(/[\w$-]+/g) ?? []).every((word) => words.has(word)),
  );
  expect(missing).toEqual([]);
});
