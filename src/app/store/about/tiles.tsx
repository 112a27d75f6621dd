/** Short facts side by side, each with its name above. */
export function Tiles({ facts }: { facts: readonly (readonly [name: string, fact: string])[] }) {
  return (
    <dl className="grid grid-cols-[repeat(auto-fill,minmax(9rem,1fr))] gap-4">
      {facts.map(([name, fact]) => (
        <div key={name}>
          <dt className="text-xs text-ink-3">{name}</dt>
          <dd className="font-semibold">{fact}</dd>
        </div>
      ))}
    </dl>
  );
}
