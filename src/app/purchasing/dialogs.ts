import { createContext, type ReactNode, useContext } from 'react';

/** Renders a dialog. It calls `close` when it is done. */
export type OpenedDialog = (close: () => void) => ReactNode;

/**
 * The page holds the open dialog, so that it stays with everything typed when its card disappears, because the order
 * has changed elsewhere.
 *
 *     const open = useOpenDialog();
 *     open((close) => <PayDialog order={order} onClose={close} />);
 */
const DialogContext = createContext<(dialog: OpenedDialog) => void>(() => undefined);
export const DialogOpener = DialogContext.Provider;
export const useOpenDialog = () => useContext(DialogContext);
