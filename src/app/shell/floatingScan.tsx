import { Camera } from 'lucide-react';
import { type PointerEvent, useEffect, useReducer, useRef, useState, useSyncExternalStore } from 'react';
import { useLocation } from 'wouter';
import { canCameraScan, storeText } from '../ui/index.ts';

const ENABLED = 'orvek:floatingScanEnabled';
const POSITION = 'orvek:floatingScanPos';
const CHANGED = 'orvek:floating-scan-changed';

const FLOATING_SCAN_BUTTON_PX = 34.5;
const FLOATING_SCAN_EDGE_PX = 6;
const FLOATING_SCAN_DRAG_PX = 6;

/** Whether the floating scan button is switched on for this device. */
export function isFloatingScanEnabled(): boolean {
  return read(ENABLED) === '1';
}

export function setFloatingScanEnabled(on: boolean) {
  storeText(ENABLED, on ? '1' : '0');
  window.dispatchEvent(new CustomEvent(CHANGED));
}

/**
 * A floating button that opens the till and starts a scan, on phones where it is switched on. People can drag it to
 * another place.
 */
export function FloatingScanButton() {
  const [path, goTo] = useLocation();
  const isEnabled = useSyncExternalStore(onFloatingScanChanged, isFloatingScanEnabled);
  const [dragged, setDragged] = useState(readFloatingScanPos);
  useRedrawOnResize();
  const press = useRef<Press>(undefined);
  if (!isEnabled || !canCameraScan()) return null;
  const position = dragged ? clampFloatingScanPos(dragged.x, dragged.y) : defaultFloatingScanPos();

  function onPointerDown({ currentTarget, pointerId, clientX: x, clientY: y }: PointerEvent) {
    currentTarget.setPointerCapture(pointerId);
    press.current = { x, y, inside: { x: x - position.x, y: y - position.y }, isDrag: false };
  }

  function onPointerMove({ clientX, clientY }: PointerEvent) {
    const { current } = press;
    if (!current) return;
    const moved = Math.max(Math.abs(clientX - current.x), Math.abs(clientY - current.y));
    current.isDrag ||= moved > FLOATING_SCAN_DRAG_PX;
    if (current.isDrag) setDragged(clampFloatingScanPos(clientX - current.inside.x, clientY - current.inside.y));
  }

  function onPointerUp() {
    if (press.current?.isDrag) storeText(POSITION, JSON.stringify(position));
  }

  /** Browsers also send a click after a drag, which must not start a scan. */
  function onClick() {
    const wasDrag = press.current?.isDrag;
    press.current = undefined;
    if (wasDrag) return;
    if (path === '/') return globalThis.__orvekTopbarActions?.triggerScan();
    globalThis.__orvekPendingAutoScan = true;
    goTo('/');
  }

  return (
    <button
      type="button"
      title="Scan barcode"
      aria-label="Scan barcode"
      className="fixed z-30 flex touch-none items-center justify-center rounded-full bg-accent text-on-accent shadow-floating after:absolute after:-inset-1.5"
      style={{ left: position.x, top: position.y, width: FLOATING_SCAN_BUTTON_PX, height: FLOATING_SCAN_BUTTON_PX }}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={onPointerUp}
      onPointerCancel={() => {
        onPointerUp();
        press.current = undefined;
      }}
      onClick={onClick}
    >
      <Camera size={23} strokeWidth={1.75} aria-hidden="true" />
    </button>
  );
}

interface Position {
  x: number;
  y: number;
}

interface Press extends Position {
  /** The position of the finger within the button. */
  inside: Position;
  isDrag: boolean;
}

/** Keeps the button within the window, so that it can be reached. */
export function clampFloatingScanPos(x: number, y: number): Position {
  const within = (value: number, size: number) =>
    Math.min(
      Math.max(value, FLOATING_SCAN_EDGE_PX),
      Math.max(FLOATING_SCAN_EDGE_PX, size - FLOATING_SCAN_BUTTON_PX - FLOATING_SCAN_EDGE_PX),
    );
  return { x: within(x, innerWidth), y: within(y, innerHeight) };
}

function defaultFloatingScanPos(): Position {
  return clampFloatingScanPos(innerWidth - FLOATING_SCAN_BUTTON_PX - 16, innerHeight - FLOATING_SCAN_BUTTON_PX - 100);
}

function readFloatingScanPos(): Position | null {
  try {
    const { x, y } = JSON.parse(read(POSITION) ?? 'null');
    return typeof x === 'number' && typeof y === 'number' ? { x, y } : null;
  } catch {
    return null;
  }
}

function onFloatingScanChanged(listener: () => void) {
  window.addEventListener(CHANGED, listener);
  return () => window.removeEventListener(CHANGED, listener);
}

/** Renders again when the window size changes, because the limits for the button change, too. */
function useRedrawOnResize() {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    window.addEventListener('resize', redraw);
    return () => window.removeEventListener('resize', redraw);
  }, []);
}

function read(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}
