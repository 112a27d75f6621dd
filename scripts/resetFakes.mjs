import { vi } from 'vitest';

// Runs before each test file that shares its process with others: a failed test may leave its fakes behind.
vi.useRealTimers();
vi.unstubAllGlobals();
