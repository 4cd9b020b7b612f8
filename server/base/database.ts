import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'libsql';
import { settings } from './settings';

type Value = string | number | null;

const file = join(settings.dataDir, 'servers.db');
let db: Database.Database;

const schemas: string[] = [];
const seeds: (() => void)[] = [];

/**
 * Registers tables by the SQL that creates them, and a function that adds their demo data on the first start. These
 * functions run in the order in which their files are loaded: so a file imports those whose demo data its own needs.
 */
export function table(schema: string, seed?: () => void) {
  schemas.push(schema);
  if (seed) seeds.push(seed);
}

/** Opens and locks the database: a second running copy of the servers fails here, and changes nothing. */
function open() {
  // A copy that has just been told to stop may still be closing.
  db = new Database(file, { timeout: 3000 });
  statements.clear();
  db.pragma('locking_mode = EXCLUSIVE');
  // The mode only takes effect with a transaction: an empty one locks the database at once.
  db.exec('BEGIN IMMEDIATE; COMMIT;');
}

/** Renames the old database, so that its records can still be read. */
function archiveDatabase() {
  const archived = join(settings.dataDir, `servers-until-${new Date().toISOString().replace(/\D/g, '')}.db`);
  for (const ending of ['', '-wal', '-shm'])
    if (existsSync(file + ending)) renameSync(file + ending, archived + ending);
  console.log(`The tables have changed: fresh records are begun, and the old ones lie in ${archived}`);
}

/** Opens the database. If the declared tables have changed since the last start, begins a new one. */
export function openDatabase() {
  mkdirSync(settings.dataDir, { recursive: true });
  // Sorted, so that it isn't a change if files only declare the same tables in another order.
  const tables = schemas.toSorted().join('\n');
  // A hash of all tables, stored in the database as its `user_version`. A new database has version 0.
  const version = createHash('sha1').update(tables).digest().readInt32LE() & 0x7fffffff;
  open();
  const storedVersion = rows<{ user_version: number }>('PRAGMA user_version')[0]!.user_version;
  if (storedVersion && storedVersion !== version) {
    db.close();
    archiveDatabase();
    open();
  }
  db.pragma('journal_mode = WAL');
  if (storedVersion === version) return;
  transaction(() => {
    schemas.forEach((schema) => db.exec(schema));
    seeds.forEach((seed) => seed());
    db.exec(`PRAGMA user_version = ${version}`);
  });
}

/** Prepared statements by their SQL: preparing one takes longer than running most of them. */
const statements = new Map<string, Database.Statement>();
const MAX_STATEMENTS = 2000;
function prepare(sql: string) {
  const known = statements.get(sql);
  if (known) return known;
  if (statements.size >= MAX_STATEMENTS) statements.clear();
  const statement = db.prepare(sql);
  statements.set(sql, statement);
  return statement;
}

/**
 * All rows that a query finds. The values for its question marks are passed on as an array: a single null as an
 * argument would count as missing.
 */
export const rows = <T>(sql: string, ...values: Value[]) => prepare(sql).all(values) as T[];

/** The first row that a query finds; undefined if there is none. */
export const row = <T>(sql: string, ...values: Value[]) => rows<T>(sql, ...values)[0];

/** Runs a statement that changes records. Answers how many it has changed, and the id of an added one. */
export function run(sql: string, ...values: Value[]) {
  const { changes, lastInsertRowid } = prepare(sql).run(values);
  return { changes, id: Number(lastInsertRowid) };
}

/** Adds a record, given by its column names, and answers its id. Column names must never come from a request. */
export function insert(tableName: string, record: Record<string, Value>) {
  const columns = Object.keys(record);
  const placeholders = columns.map(() => '?').join(', ');
  const sql = `INSERT INTO ${tableName} (${columns.join(', ')}) VALUES (${placeholders})`;
  return run(sql, ...Object.values(record)).id;
}

/** Sets the columns in `record` for all rows that match `where`, and answers how many rows these are. */
export function update(tableName: string, record: Record<string, Value>, where: string, ...values: Value[]) {
  const columns = Object.keys(record).map((column) => `${column} = ?`);
  const sql = `UPDATE ${tableName} SET ${columns.join(', ')} WHERE ${where}`;
  return run(sql, ...Object.values(record), ...values).changes;
}

/** Runs `job` in a transaction, or as part of the one that is already open. */
export function transaction<T>(job: () => T): T {
  return db.inTransaction ? job() : (db.transaction(job)() as T);
}
