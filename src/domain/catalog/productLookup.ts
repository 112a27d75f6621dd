import { findLoosely, plain } from '../search.ts';
import { barcodeKey } from './barcodes.ts';
import { allBarcodes, type Barcodes, type ProductRecord } from './products.ts';

/** The first `most` products with every word of the text in the name, or the whole text in a barcode. */
export function lookUpProducts<P extends Barcodes & Pick<ProductRecord, 'name'>>(
  products: readonly P[],
  text: string,
  most = 60,
): P[] {
  const wanted = plain(barcodeKey(text));
  const words = wanted.split(/\s+/).filter(Boolean);
  const found: P[] = [];
  if (!wanted) return found;
  for (const product of products) {
    const name = plain(product.name);
    const isFound =
      words.every((word) => name.includes(word)) || plain(allBarcodes(product).join('\n')).includes(wanted);
    if (isFound && found.push(product) === most) break;
  }
  if (found.length > 0) return found;
  return findLoosely(products, wanted, ({ name }) => plain(name)).slice(0, most);
}
