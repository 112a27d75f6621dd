import { useParams } from 'wouter';
import { StockTakeSessionList } from './sessionList.tsx';
import { StockTakeSessionView } from './sessionView.tsx';

/** Counts of what really lies on the shelves: all of them, or the one that the address names. */
export default function StockTakePage() {
  const { id = '' } = useParams();
  return /^\d+$/.test(id) ? <StockTakeSessionView key={id} id={Number(id)} /> : <StockTakeSessionList />;
}
