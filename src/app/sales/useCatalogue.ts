import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { listProducts } from '../catalog/api.ts';
import { useRegisterGate } from '../register/gate.ts';
import { type Catalogue, indexCatalogue } from './catalogue.ts';
import { currentTerminal } from './terminal.ts';
import { useLatest } from './useLatest.ts';

export interface LoadedCatalogue {
  /** Undefined until it is there. */
  catalogue?: Catalogue;
  /** Why it is not. */
  error: unknown;
  /** Reads it again if something has changed since. */
  update(): void;
}

const UPDATE_MS = 30_000;

/**
 * What the branch of the open register sells. Each sale of each till changes the list, if only in its stock, and reading
 * thousands of products holds up keys and server: so it is read again now and then between two sales, and at once when
 * a product was refused, which somebody may just have added or priced.
 */
export function useCatalogue(): LoadedCatalogue {
  const { ownFund, isLoading } = useRegisterGate();
  const branchId = ownFund?.branchId;
  const queryKey = ['products', 'sell', branchId ?? null];
  const client = useQueryClient();
  const { data, error, refetch } = useQuery({
    queryKey,
    queryFn: async () => indexCatalogue(await listProducts({ active: true, branchId })),
    enabled: !isLoading && client.getQueryData(queryKey) === undefined,
    structuralSharing: false,
    placeholderData: keepPreviousData,
  });

  const latest = useLatest(() => {
    const state = client.getQueryState(queryKey);
    if (state?.isInvalidated || state?.error) void refetch({ cancelRefetch: false });
  });
  useEffect(() => {
    latest.current();
    const timer = setInterval(() => currentTerminal().cart.length === 0 && latest.current(), UPDATE_MS);
    return () => clearInterval(timer);
  }, [latest]);

  return { catalogue: data, error: data ? undefined : error, update: () => latest.current() };
}
