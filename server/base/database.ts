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

/** A resource's tables, and what is in them on the first start. */
export function table(schema: string, seed?: () => void) {
  schemas.push(schema);
  if (seed) seeds.push(seed);
}

/** A folder of records belongs to one running copy: a second one fails here, and changes nothing. */
function open() {
  // A copy that has just been told to stop may still be closing.
  db = new Database(file, { timeout: 3000 });
  statements.clear();
  db.pragma('locking_mode = EXCLUSIVE');
  db.exec('BEGIN IMMEDIATE; COMMIT;');
}

/** Records of other tables stay readable beside the new ones. */
function putAside() {
  const aside = join(settings.dataDir, `servers-until-${new Date().toISOString().replace(/\D/g, '')}.db`);
  for (const ending of ['', '-wal', '-shm'])
    if (existsSync(file + ending)) renameSync(file + ending, aside + ending);
  console.log(`The tables have changed: fresh records are begun, and the old ones lie in ${aside}`);
}

/** Opens the records; new ones are begun when the tables have changed since they were written. */
export function openDatabase() {
  mkdirSync(settings.dataDir, { recursive: true });
  // In which order files declare their tables changes no table.
  const tables = schemas.toSorted().join('\n');
  const version = createHash('sha1').update(tables).digest().readInt32LE() & 0x7fffffff;
  open();
  const written = rows<{ user_version: number }>('PRAGMA user_version')[0]!.user_version;
  if (written && written !== version) {
    db.close();
    putAside();
    open();
  }
  db.pragma('journal_mode = WAL');
  if (written === version) return;
  transaction(() => {
    schemas.forEach((schema) => db.exec(schema));
    seeds.forEach((seed) => seed());
    db.exec(`PRAGMA user_version = ${version}`);
  });
}

/** To prepare a statement takes longer than most of them do: those that come again are kept. */
const statements = new Map<string, Database.Statement>();
const MOST = 2000;
function prepare(sql: string) {
  const known = statements.get(sql);
  if (known) return known;
  if (statements.size >= MOST) statements.clear();
  const statement = db.prepare(sql);
  statements.set(sql, statement);
  return statement;
}

// As a list: alone, a null would count as one that is missing.
export const rows = <T>(sql: string, ...values: Value[]) => prepare(sql).all(values) as T[];

export const row = <T>(sql: string, ...values: Value[]) => rows<T>(sql, ...values)[0];

/** Changes records; answers how many, and the id of a new one. */
export function run(sql: string, ...values: Value[]) {
  const { changes, lastInsertRowid } = prepare(sql).run(values);
  return { changes, id: Number(lastInsertRowid) };
}

/** Adds a record by its column names, which are never a caller's. */
export function insert(into: string, record: Record<string, Value>) {
  const columns = Object.keys(record);
  const marks = columns.map(() => '?').join(', ');
  return run(`INSERT INTO ${into} (${columns.join(', ')}) VALUES (${marks})`, ...Object.values(record)).id;
}

/** Changes the records that a condition finds, by their column names, as `insert` does; answers how many. */
export function update(table: string, record: Record<string, Value>, where: string, ...values: Value[]) {
  const columns = Object.keys(record).map((column) => `${column} = ?`);
  const sql = `UPDATE ${table} SET ${columns.join(', ')} WHERE ${where}`;
  return run(sql, ...Object.values(record), ...values).changes;
}

/** All of it or nothing; within another one it is part of that. */
export function transaction<T>(job: () => T): T {
  return db.inTransaction ? job() : (db.transaction(job)() as T);
}
