import { Column, is, type SQL, sql } from 'drizzle-orm';

/**
 * SQL: a row as the JSON text of a record. A list of thousands is answered three times as fast this way as with an
 * object for each row.
 */
export function jsonObject(fields: Record<string, Column | SQL>): SQL<string> {
  const members = Object.entries(fields).map(
    ([name, value]) => sql`${sql.raw(`'${name}'`)}, ${is(value, Column) ? jsonValue(value) : value}`,
  );
  return sql<string>`json_object(${sql.join(members, sql`, `)})`;
}

function jsonValue(column: Column): SQL {
  switch (column.dataType) {
    case 'boolean':
      return sql`json(CASE ${column} WHEN 0 THEN 'false' WHEN 1 THEN 'true' END)`;
    case 'date':
      return sql`strftime('%Y-%m-%dT%H:%M:%fZ', ${column} / 1000.0, 'unixepoch')`;
    case 'json':
      return sql`json(${column})`;
    default:
      return sql`${column}`;
  }
}
