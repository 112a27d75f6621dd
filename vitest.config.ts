import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';

// The shop's calendar, also on a machine that lives elsewhere.
process.env.TZ = 'Asia/Manila';

/** Ends the run with one line that says how it went. */
const summary: Reporter = {
  onTestRunEnd(modules, errors) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    const passed = tests.filter((test) => test.result().state === 'passed').length;
    const broken = modules.filter((module) => module.errors().length > 0).length;
    const failed = tests.filter((test) => test.result().state === 'failed').length + broken + errors.length;
    process.on('exit', () => console.log(`${passed} passed, ${failed} failed`));
  },
};

export default defineConfig({
  test: {
    reporters: ['default', summary],
    projects: [
      { test: { name: 'unit', include: ['src/**/*.test.ts'], testTimeout: 60_000, hookTimeout: 60_000 } },
      {
        test: {
          name: 'browser',
          include: ['e2e/**/*.e2e.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // A machine that stalls for seconds must not count as a fault; one that comes again does.
          retry: 1,
          // Afterwards and few at a time: people's browsers have a machine of their own.
          sequence: { groupOrder: 1 },
          maxWorkers: 3,
        },
      },
    ],
  },
});
