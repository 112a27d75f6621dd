import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';

// A test leaves its database to this folder, because it can't delete it on Windows: the driver of SQLite keeps the file
// open for a while after `close()`.
const temporaryFiles = mkdtempSync(join(tmpdir(), 'orvek-tests-'));
process.env.TMPDIR = temporaryFiles;
process.env.TEMP = temporaryFiles;
process.on('exit', () => {
  try {
    rmSync(temporaryFiles, { recursive: true, force: true, maxRetries: 10 });
  } catch {
    // A file may still be in use. That is no reason to report a failure.
  }
});

/** Prints one line with the result at the end, and writes down which files failed, for the retry of `npm test`. */
const summary: Reporter = {
  onTestRunEnd(modules, errors) {
    const passedIn = (module: (typeof modules)[number]) =>
      [...module.children.allTests()].filter((test) => test.result().state === 'passed').length;
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    const before = Number(process.env.PASSED_BEFORE ?? 0);
    const passed = modules.reduce((sum, module) => sum + passedIn(module), before);
    const broken = modules.filter((module) => module.errors().length > 0).length;
    const failed = tests.filter((test) => test.result().state === 'failed').length + broken + errors.length;
    process.on('exit', () => console.log(`${passed} passed, ${failed} failed`));

    const failing = modules.filter((module) => module.state() === 'failed');
    if (!process.env.TEST_OUTCOME || failing.length === 0) return;
    const outcome = {
      onlyInBrowser: failing.every(({ project }) => project.name === 'browser'),
      files: failing.map((module) => module.relativeModuleId),
      passed: passed - failing.reduce((sum, module) => sum + passedIn(module), 0),
    };
    writeFileSync(process.env.TEST_OUTCOME, JSON.stringify(outcome));
  },
};

/** Long, because tests are slow on a busy computer with two cores. A test that passes never waits for it. */
const patience = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 30_000 } } };

/** Test files that start Unix shells, so they can't run on Windows. */
const needsUnix = process.platform === 'win32' ? ['scripts/install.test.mjs', 'e2e/backup.e2e.ts'] : [];

export default defineConfig({
  test: {
    reporters: ['default', summary],
    // Hide this warning: tests sell products by id only, and a real warning would drown among these.
    onConsoleLog: (log) => !log.startsWith('[orders] products of a sale not matched by sync id'),
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'scripts/*.test.mjs'],
          exclude: ['src/app/**', ...needsUnix],
          // The test files of a process share their modules, because loading them again for each file took half of the
          // time.
          isolate: false,
          setupFiles: 'scripts/resetFakes.mjs',
          ...patience,
        },
      },
      {
        test: {
          // These tests fake a browser's page and replace modules, so each file gets its own modules.
          name: 'screens',
          include: ['src/app/**/*.test.ts'],
          ...patience,
        },
      },
      {
        test: {
          name: 'browser',
          include: ['e2e/**/*.e2e.ts'],
          exclude: needsUnix,
          isolate: false,
          globalSetup: 'scripts/browserTests.mjs',
          ...patience,
          // Run after the others and few at a time: in a shop, each browser has a computer of its own.
          sequence: { groupOrder: 1 },
          maxWorkers: Math.min(5, Math.ceil(availableParallelism() * 0.6)),
        },
      },
    ],
  },
});
