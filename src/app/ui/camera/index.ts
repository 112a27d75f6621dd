export * from './overlay.tsx';
export * from './scan.ts';
export * from './scanButton.tsx';
