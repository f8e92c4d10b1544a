/** The few things that every operation does with the open connection: run a statement, read a row, write atomically. */
import type { DatabaseSync, SQLInputValue, SQLOutputValue } from "node:sqlite";

export type Row = Record<string, SQLOutputValue>;

const prepared = new WeakMap<DatabaseSync, Map<string, ReturnType<typeof prepare>>>();

/** The statement of an SQL text, prepared once for each connection. Ids and texts are bound, never part of the SQL. */
export function sql(db: DatabaseSync, source: string) {
  const statements = prepared.get(db) ?? new Map<string, ReturnType<typeof prepare>>();
  const known = statements.get(source);
  if (known) return known;
  const statement = prepare(db, source);
  prepared.set(db, statements.set(source, statement));
  return statement;
}

/** Asks the driver for lists of values: records made of them here are read twice as fast as the driver's own. */
function prepare(db: DatabaseSync, source: string) {
  const statement = db.prepare(source);
  const names = statement.columns().map(({ name }) => name);
  const toRow = (values: SQLOutputValue[]) => {
    const row: Row = {};
    for (let column = 0; column < names.length; column += 1) row[names[column]!] = values[column]!;
    return row;
  };
  statement.setReturnArrays(true);
  return {
    all: (...values: SQLInputValue[]) => (statement.all(...values) as unknown as SQLOutputValue[][]).map(toRow),
    get(...values: SQLInputValue[]) {
      const found = statement.get(...values) as unknown as SQLOutputValue[] | undefined;
      return found && toRow(found);
    },
    run: (...values: SQLInputValue[]) => statement.run(...values),
  };
}

/** The WHERE clause of the conditions whose value is given, and these values to bind. */
export function where(conditions: Record<string, SQLInputValue | undefined>) {
  const given = Object.entries(conditions).flatMap(([condition, value]) =>
    value === undefined ? [] : [{ condition, value }],
  );
  const clause = given.map(({ condition }) => condition).join(" AND ");
  return { clause: clause && `WHERE ${clause}`, values: given.map(({ value }) => value) };
}

/**
 * Runs `work` in one transaction that holds the write lock from its start; an error undoes all of it. Inside a
 * transaction of the caller it becomes a part of that one, which commits or undoes both.
 */
export function transaction<Result>(db: DatabaseSync, work: () => Result): Result {
  const [begin, commit, rollback] = db.isTransaction
    ? ["SAVEPOINT part", "RELEASE part", "ROLLBACK TO part; RELEASE part"]
    : ["BEGIN IMMEDIATE", "COMMIT", "ROLLBACK"];
  db.exec(begin);
  try {
    const result = work();
    db.exec(commit);
    return result;
  } catch (error) {
    // After a full disk or a read error the database has already undone the whole transaction by itself.
    if (db.isTransaction) db.exec(rollback);
    throw error;
  }
}

/** The number that a statement with one row and one column answers. */
export const count = (db: DatabaseSync, source: string, ...values: SQLInputValue[]) =>
  integer(Object.values(sql(db, source).get(...values) ?? {})[0]);

// Readers of single columns: what has another type than the schema promises means a damaged store and stops the read.

export function text(value: SQLOutputValue | undefined) {
  if (typeof value !== "string") throw new TypeError("a text column holds no text");
  return value;
}

export const textOrNull = (value: SQLOutputValue | undefined) => (value === null ? null : text(value));

export function integer(value: SQLOutputValue | undefined) {
  if (typeof value !== "number") throw new TypeError("a number column holds no number");
  return value;
}

export const integerOrNull = (value: SQLOutputValue | undefined) => (value === null ? null : integer(value));

/** Whole numbers and fractions come alike. */
export const real = integer;
export const realOrNull = integerOrNull;

export const flag = (value: SQLOutputValue | undefined) => value === 1;

/** One of the words that a column may hold. */
export function word<Word extends string>(words: readonly Word[], value: SQLOutputValue | undefined) {
  const found = words.find((known) => known === value);
  if (found === undefined) throw new TypeError("a column holds an unknown word");
  return found;
}

export const wordOrNull = <Word extends string>(words: readonly Word[], value: SQLOutputValue | undefined) =>
  value === null ? null : word(words, value);
