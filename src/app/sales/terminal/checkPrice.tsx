import { PriceDialog } from '../../catalog/checkPrice.tsx';
import { useCatalogue } from './useCatalogue.ts';

/** What something costs here. The cart stays as it is. */
export default function CheckPrice({ onClose }: { onClose: () => void }) {
  return <PriceDialog products={useCatalogue().catalogue?.products} onClose={onClose} />;
}
