import { vi } from 'vitest';

// Runs before each test file that shares its process with others: the one before may have ended during a test.
vi.useRealTimers();
vi.unstubAllGlobals();
