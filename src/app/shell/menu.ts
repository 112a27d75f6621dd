import { type Screen, screens } from '../screens.ts';
import { useAccount } from './account.ts';
import { useAuth } from './auth.ts';

/** The account of the people who run the service. */
const OPERATOR_ACCOUNT = 1;

/** The screens in the menu of the signed-in person. */
export function useMenu(): Screen[] {
  const { user, may } = useAuth();
  const isOperator = useAccount()?.id === OPERATOR_ACCOUNT;
  return screens.filter(({ path, screen, right }) => {
    if (!screen || !user || !right) return false;
    if (path === '/' && !user.canSell) return false;
    return right === 'operateTheService' ? isOperator : may(right);
  });
}
