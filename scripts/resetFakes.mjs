import { vi } from 'vitest';

// Runs before each test file: the one before it in the same process may have ended in the middle of a test.
vi.useRealTimers();
vi.unstubAllGlobals();
