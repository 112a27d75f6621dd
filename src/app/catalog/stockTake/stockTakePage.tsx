import { useParams } from 'wouter';
import { StockTakeSessionList } from './sessionList.tsx';
import { StockTakeSessionView } from './sessionView.tsx';

/** The page for stock takes. It shows the list, or a single one if the address contains its id. */
export default function StockTakePage() {
  const { id = '' } = useParams();
  return /^\d+$/.test(id) ? <StockTakeSessionView key={id} id={Number(id)} /> : <StockTakeSessionList />;
}
