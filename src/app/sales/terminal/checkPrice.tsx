import { useMemo } from 'react';
import { useProducts } from '../../catalog/api.ts';
import { PriceDialog } from '../../catalog/checkPrice.tsx';
import { useRegisterGate } from '../../register/gate.ts';
import { useCatalogue } from './useCatalogue.ts';

/** Shows what a product costs and how much of it is left. The cart stays as it is. */
export default function TillPriceCheck({ onClose }: { onClose: () => void }) {
  const { catalogue } = useCatalogue();
  // The catalogue of the till is not loaded again after each sale, so its stock may be wrong.
  const { data: latest } = useProducts({ active: true, branchId: useRegisterGate().ownFund?.branchId });
  const products = useMemo(
    () => latest?.filter(({ isContainerDeposit }) => !isContainerDeposit) ?? catalogue?.products,
    [latest, catalogue],
  );
  return <PriceDialog products={products} onClose={onClose} />;
}
