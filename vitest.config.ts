import { writeFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';

/** Ends the run with one line that says how it went, and leaves what failed to `npm test`. */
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

/** A busy computer with two cores takes its time. When all is well nobody waits for it. */
const patience = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 30_000 } } };

export default defineConfig({
  test: {
    reporters: ['default', summary],
    // Tests sell by the ids of products alone, and a real warning would drown among these.
    onConsoleLog: (log) => !log.startsWith('[orders] products of a sale not matched by sync id'),
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'scripts/*.test.mjs'],
          exclude: ['src/app/**'],
          // The files of a process share their modules: reading them anew for each took half of the time.
          isolate: false,
          setupFiles: 'scripts/unfake.mjs',
          ...patience,
        },
      },
      {
        test: {
          // These pretend to be a browser's page and replace modules, so each file has its own.
          name: 'screens',
          include: ['src/app/**/*.test.ts'],
          ...patience,
        },
      },
      {
        test: {
          name: 'browser',
          include: ['e2e/**/*.e2e.ts'],
          globalSetup: 'scripts/browserTests.mjs',
          ...patience,
          // Afterwards and few at a time: people's browsers have a machine of their own.
          sequence: { groupOrder: 1 },
          maxWorkers: Math.min(3, availableParallelism()),
        },
      },
    ],
  },
});
