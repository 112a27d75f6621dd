import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { cx, look } from './classes.ts';
import { Sheet } from './sheet.tsx';
import { setNativeInputValue } from './typing.ts';

/**
 * Opens a sheet of our own when somebody taps a select box in the phone layout, because the built-in pickers are small
 * and differ between devices. Rendered once, in the frame.
 */
export default function MobileNativePickerSheet() {
  const [picker, setPicker] = useState<HTMLSelectElement>();

  useEffect(() => {
    let touched: { picker: HTMLSelectElement; x: number; y: number } | undefined;
    const onStart = ({ target, touches }: TouchEvent) => {
      const [finger] = touches;
      const picker = touches.length === 1 && pickerAt(target);
      touched = picker && finger ? { picker, x: finger.clientX, y: finger.clientY } : undefined;
    };
    // Wait for the end of the touch: it may be a swipe through the row of filters, not a tap.
    const onEnd = (event: TouchEvent) => {
      const [finger] = event.changedTouches;
      if (!touched || !finger || !event.cancelable) return;
      if (Math.hypot(finger.clientX - touched.x, finger.clientY - touched.y) > SWIPE_PX) return;
      event.preventDefault();
      event.stopPropagation();
      setPicker(touched.picker);
    };
    document.addEventListener('touchstart', onStart, { capture: true, passive: true });
    document.addEventListener('touchend', onEnd, { capture: true, passive: false });
    return () => {
      document.removeEventListener('touchstart', onStart, { capture: true });
      document.removeEventListener('touchend', onEnd, { capture: true });
    };
  }, []);

  if (!picker) return null;
  const close = () => setPicker(undefined);
  const pick = (value: string) => {
    // Close the sheet before the value changes, because the change may open something that needs the focus.
    flushSync(close);
    setNativeInputValue(picker, value);
  };
  return <ListSheet list={picker} onPick={pick} onClose={close} />;
}

const SWIPE_PX = 10;

function ListSheet({
  list,
  onPick,
  onClose,
}: {
  list: HTMLSelectElement;
  onPick: (value: string) => void;
  onClose: () => void;
}) {
  const label = list.ariaLabel || list.labels[0]?.textContent || 'Choose';
  const choice = ({ value, text, disabled }: HTMLOptionElement) => (
    <button
      key={value}
      type="button"
      role="option"
      aria-selected={value === list.value}
      disabled={disabled}
      className={cx(look.menuItem, look.sheetChoice, 'h-auto! min-h-12 py-2 disabled:opacity-45')}
      onClick={() => onPick(value)}
    >
      {text}
      {value === list.value && <Check className="ml-auto size-5 shrink-0" aria-hidden="true" />}
    </button>
  );
  return (
    <Sheet label={label} onClose={onClose} className="phone:max-h-[72dvh]">
      <div role="listbox" aria-label={label} className="overflow-y-auto px-2 pb-3">
        {Array.from(list.children, (child) =>
          child instanceof HTMLOptGroupElement ? (
            <fieldset key={child.label} aria-label={child.label} className="min-w-0">
              <p aria-hidden="true" className="px-3 pt-3 pb-1 text-sm font-semibold text-ink-3">
                {child.label}
              </p>
              {Array.from(child.querySelectorAll('option'), choice)}
            </fieldset>
          ) : (
            choice(child as HTMLOptionElement)
          ),
        )}
      </div>
    </Sheet>
  );
}

function pickerAt(target: EventTarget | null): HTMLSelectElement | undefined {
  const picker = target instanceof Element && target.closest('select');
  return picker && !picker.disabled ? picker : undefined;
}
