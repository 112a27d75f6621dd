import type { ReactNode } from 'react';
import { Button, Card, cx } from '../../../ui/index.ts';

/** A panel above the product list. A chip opens it. */
export function Panel({
  title,
  note,
  beside,
  onHide,
  className,
  children,
}: {
  title: string;
  note: ReactNode;
  beside?: ReactNode;
  onHide: () => void;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Card
      title={title}
      note={
        <span className="whitespace-normal! wide:max-three:block wide:max-three:max-w-104 phone:block phone:pr-14">
          {note}
        </span>
      }
      className={cx('relative shrink-0', className)}
      beside={
        <>
          {beside}
          <Button
            kind="quiet"
            size="small"
            className="phone:absolute phone:top-1 phone:right-1"
            aria-label={`Hide ${title}`}
            onClick={onHide}
          >
            Hide
          </Button>
        </>
      }
    >
      {children}
    </Card>
  );
}

/** Limits the height of a panel's list, so that the list scrolls inside the panel. */
export const panelListHeight = 'wide:max-h-74!';
