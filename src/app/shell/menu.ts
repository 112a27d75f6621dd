import { type Screen, screens } from '../screens.ts';
import { useAccount } from './account.ts';
import { useAuth } from './auth.ts';

/** The account of those who run the service. */
const OPERATOR_ACCOUNT = 1;

/** The screens that the signed-in person finds in the menu. */
export function useMenu(): Screen[] {
  const { user, may } = useAuth();
  const isOperator = useAccount()?.id === OPERATOR_ACCOUNT;
  return screens.filter(({ path, screen, right }) => {
    if (!screen || !user || !right) return false;
    if (path === '/' && !user.canSell) return false;
    return right === 'operateTheService' ? isOperator : may(right);
  });
}
