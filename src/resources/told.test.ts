import ts from 'typescript';
import { expect, test } from 'vitest';
import { exchangeToken, merchantStatus } from './account/account';
import { mallUser } from './account/mallUser';
import { bannersAt } from './base/banner';
import { toldAs, type Call } from './base/call';
import { systemNotices } from './community/notice';
import { codeSwitch } from './community/residentCode';
import { pointsGoods } from './mall/goods/pointsGoods';
import { cartNums } from './mall/orders/cart';
import { mallConfig } from './mall/pages/config';

/**
 * The calls before the home tab is shown: their types are in a smaller file, toldAtStart.json, which the app's start
 * loads.
 */
const atStart = [
  bannersAt,
  systemNotices,
  pointsGoods,
  codeSwitch,
  mallConfig,
  merchantStatus,
  exchangeToken,
  mallUser,
  cartNums,
].map(toldAs);

/**
 * Writes the types of all answers to told.json, by which `core/normalizeAnswer.ts` corrects what servers send. The
 * types come from the compiler, so after a change to a record run: npx vitest run told -u
 */
const modules = import.meta.glob<Record<string, unknown>>(['./**/*.ts', '!./**/*.test.ts'], { eager: true });
const fileOf = (module: string) => module.replace('./', 'src/resources/');

/**
 * The type of a value: a number, a boolean, anything, a text, number or text; the name of a type, a list, or a record.
 */
type Shape = 0 | 1 | 2 | 3 | 4 | string | [Shape] | { [field: string]: Shape };
const [NUMBER, FLAG, AS_IT_CAME, TEXT, EITHER] = [0, 1, 2, 3, 4] as const;

const { config } = ts.readConfigFile('tsconfig.json', ts.sys.readFile);
const { options } = ts.parseJsonConfigFileContent({ ...config, include: [] }, ts.sys, process.cwd());
const program = ts.createProgram(Object.keys(modules).map(fileOf), options);
const checker = program.getTypeChecker();

const NOTHING = ts.TypeFlags.Null | ts.TypeFlags.Undefined | ts.TypeFlags.Void;
const is = (type: ts.Type, flags: ts.TypeFlags) => Boolean(type.flags & flags);
const partsOf = (type: ts.Type) => (type.isUnion() ? type.types : [type]);
const something = (type: ts.Type) => partsOf(type).filter((part) => !is(part, NOTHING));
/** Whether a type has only certain texts or numbers, none of them 0: then there is no empty value to fill in. */
const isOneOfSeveral = (type: ts.Type) => {
  const parts = something(type);
  const isZero = (part: ts.Type) => part.isNumberLiteral() && part.value === 0;
  return parts.some((part) => part.isLiteral()) && !parts.some(isZero);
};
const canMiss = (type: ts.Type) => partsOf(type).some((part) => is(part, NOTHING));

/** A missing value is replaced by an empty one of its type, unless its field is marked with "?". */
const hasEmpty = (shape: Shape) => shape !== AS_IT_CAME;
/** Ids are never 0, nor is the length of a list: if they are missing, they aren't filled in. */
const isNeverZero = (name: string) => /(^|_)id$|Id$|^(page_count|pageSize|total)$/.test(name);

const types: Record<string, Shape> = {};
/** The named types that a record extends. */
const extended = new WeakMap<object, string[]>();
const names = new Map<ts.Type, string>();

/** The name under which a type has its own entry; undefined for types without a name, which are written in place. */
function nameFor(type: ts.Type) {
  const name = (type.aliasSymbol ?? type.getSymbol())?.name ?? '';
  const isNamed = /^[A-Z]/.test(name) && !(type as ts.TypeReference).typeArguments?.length;
  if (!isNamed || type.aliasTypeArguments) return;
  let free = name;
  for (let more = 2; free in types; more++) free = `${name}${more}`;
  return free;
}

function kindOf(type: ts.Type) {
  if (is(type, ts.TypeFlags.NumberLike)) return NUMBER;
  if (is(type, ts.TypeFlags.BooleanLike)) return FLAG;
  if (is(type, ts.TypeFlags.StringLike)) return TEXT;
  return is(type, ts.TypeFlags.Object | ts.TypeFlags.Intersection) ? undefined : AS_IT_CAME;
}

/** The common type of several ones. Where they differ, values aren't converted. */
function merge(all: Shape[]): Shape {
  // If a record may also come as a text, its type is that of the record: texts stay as they are.
  const shapes = all.some((shape) => typeof shape !== 'number') ? all.filter((shape) => shape !== TEXT) : all;
  const [first, ...others] = new Map(shapes.map((shape) => [JSON.stringify(shape), shape])).values();
  if (first === undefined) return AS_IT_CAME;
  if (!others.length) return first;
  if (shapes.every((shape) => shape === NUMBER || shape === TEXT || shape === EITHER)) return EITHER;
  const whole = [first, ...others].map((shape) => (typeof shape === 'string' ? types[shape]! : shape));
  if (whole.every(Array.isArray)) return [merge(whole.map((list) => (list as [Shape])[0]))];
  if (!whole.every((shape) => typeof shape === 'object' && !Array.isArray(shape))) return AS_IT_CAME;
  const records = whole as Record<string, Shape>[];
  const fields = new Set(records.flatMap(Object.keys).map((field) => field.replace('?', '')));
  return Object.fromEntries(
    [...fields].map((field) => {
      const told = records.map((record) => record[field] ?? record[`${field}?`]);
      const shape = merge(told.filter((one) => one !== undefined));
      const isLeftOut = hasEmpty(shape) && !records.every((record) => field in record);
      return [field + (isLeftOut ? '?' : ''), shape];
    }),
  );
}

const byKind = new Map<string, string>();

/** A union of records that differ in the text of one field, as the parts of a page do in their `id`. */
function shapeByKind(parts: ts.Type[]): Shape | undefined {
  if (parts.length < 2) return;
  const kindsBy = (field: string) =>
    parts.map((part) => {
      const told = part.getProperty(field);
      const type = told && checker.getTypeOfSymbol(told);
      return type?.isStringLiteral() ? type.value : undefined;
    });
  const fields = parts[0]!.getProperties().map(({ name }) => name);
  const field = fields.find((name) => !kindsBy(name).includes(undefined));
  if (!field) return;
  const kinds = kindsBy(field);
  const key = kinds.toSorted().join();
  const known = byKind.get(key);
  if (known) return known;
  const name = `${field}: ${key.split(',', 3).join()} …`;
  byKind.set(key, name);
  const shapes = parts.map((part, at) => [`=${kinds[at]}`, shapeOfRecord(part)]);
  types[name] = { '=': field, '*': AS_IT_CAME, ...Object.fromEntries(shapes) };
  return name;
}

function shapeOf(type: ts.Type): Shape {
  const parts = something(type);
  return shapeByKind(parts) ?? merge(parts.map((part) => kindOf(part) ?? shapeOfRecord(part)));
}

function shapeOfRecord(type: ts.Type): Shape {
  if (checker.isArrayLikeType(type))
    return [merge(checker.getTypeArguments(type as ts.TypeReference).map(shapeOf))];
  const known = names.get(type);
  if (known) return known;
  const name = nameFor(type);
  if (name) {
    names.set(type, name);
    types[name] = {};
  }
  const fields = checker.getPropertiesOfType(type).flatMap((field): [string, Shape][] => {
    const told = checker.getTypeOfSymbol(field);
    // If a field is always `undefined` in one record of a union, the other records decide its type.
    if (!something(told).length) return [];
    const shape = shapeOf(told);
    const isLeftOut =
      hasEmpty(shape) &&
      (field.flags & ts.SymbolFlags.Optional ||
        canMiss(told) ||
        isOneOfSeveral(told) ||
        (typeof shape === 'number' && isNeverZero(field.name)));
    return [[field.name + (isLeftOut ? '?' : ''), shape]];
  });
  const others = checker.getIndexInfosOfType(type).map((one): [string, Shape] => ['*', shapeOf(one.type)]);
  const shape = Object.fromEntries([...fields, ...others]);
  const above = type.isIntersection()
    ? type.types
    : type.isClassOrInterface()
      ? checker.getBaseTypes(type)
      : [];
  extended.set(
    shape,
    above.map(shapeOf).filter((one) => typeof one === 'string'),
  );
  if (!name) return shape;
  types[name] = shape;
  return name;
}

type Found = [path: string, told: ts.Type];

/**
 * The calls that a module exports: single ones, those for both offices, and those that functions make for each sale.
 */
function callsIn(value: unknown, type: ts.Type): Found[] {
  if (typeof value === 'function') {
    const answer = type.getCallSignatures()[0]?.getReturnType();
    // Functions like `own` make any call, so they have no answer type of their own.
    const makesCalls = answer && !/^(own|points|mall|upload|\w+Call)$/.test(value.name);
    return makesCalls && mayBeCalls(answer) ? callsIn(value(), answer) : [];
  }
  const told = type.getProperty('types');
  if (told && isCall(type)) {
    const [question] = something(checker.getTypeOfSymbol(told));
    return [[toldAs(value as Call), question!.getCallSignatures()[0]!.getReturnType()]];
  }
  if (!mayBeCalls(type)) return [];
  return type
    .getProperties()
    .flatMap((one) => callsIn(Object(value)[one.name], checker.getTypeOfSymbol(one)));
}
const isCall = (type: ts.Type) => Boolean(type.getProperty('types') && type.getProperty('path'));
const mayBeCalls = (type: ts.Type) =>
  isCall(type) || type.getProperties().some((one) => isCall(checker.getTypeOfSymbol(one)));

const calls = new Map<string, ts.Type[]>();
for (const [module, values] of Object.entries(modules)) {
  const source = program.getSourceFile(fileOf(module))!;
  const symbol = checker.getSymbolAtLocation(source);
  for (const one of symbol ? checker.getExportsOfModule(symbol) : [])
    for (const [path, told] of callsIn(values[one.name], checker.getTypeOfSymbolAtLocation(one, source)))
      calls.set(path, [...(calls.get(path) ?? []), told]);
}

/** Sorts entries by name: the compiler's order changes with unrelated code, which would make diffs unreadable. */
const byName = ([one]: unknown[], [other]: unknown[]) => (String(one) < String(other) ? -1 : 1);

/** Shortens a record's type: fields with simple types are listed by name, grouped by type. */
function brief(shape: Shape): unknown {
  if (typeof shape !== 'object') return shape;
  if (Array.isArray(shape)) return shape[0] === TEXT ? [] : [brief(shape[0])];
  const above = (extended.get(shape) ?? []).filter((name) => types[name] !== shape);
  const known = new Set(
    above.flatMap((name) => Object.entries(types[name]!).map((field) => JSON.stringify(field))),
  );
  const fields = Object.entries(shape).filter((field) => !known.has(JSON.stringify(field)));
  const kinds = [NUMBER, FLAG, AS_IT_CAME, TEXT, EITHER].map((kind) => [
    kind,
    fields
      .flatMap(([field, one]) => (one === kind ? field : []))
      .toSorted()
      .join(' '),
  ]);
  const others = fields
    .filter(([, one]) => typeof one !== 'number')
    .map(([field, one]) => [field, brief(one)]);
  return Object.fromEntries([
    ...(above.length ? [['+', above.join(' ')]] : []),
    ...kinds.filter(([, named]) => named),
    ...others.toSorted(byName),
  ]);
}
type Entry = [name: string, shape: Shape];
const line = ([name, shape]: Entry) => `  ${JSON.stringify(name)}: ${JSON.stringify(brief(shape))}`;
const block = (entries: Entry[]) => `{\n${entries.toSorted(byName).map(line).join(',\n')}\n }`;
const textOf = (calls: Entry[], records: Entry[]) =>
  `{"calls": ${block(calls)},\n "types": ${block(records)}}\n`;

/** Adds the names of all types that a type consists of. */
function gather(shape: Shape | undefined, found: Set<string>) {
  if (typeof shape === 'string') {
    if (found.has(shape)) return;
    found.add(shape);
    gather(types[shape], found);
  } else if (typeof shape === 'object') {
    for (const name of extended.get(shape) ?? []) gather(name, found);
    for (const [field, one] of Object.entries(shape)) if (field !== '=') gather(one, found);
  }
}

test('answers are read by the types that records have now', async () => {
  const answers = [...calls]
    // Calls without an answer are left out.
    .map(([path, told]) => [path, told.filter((type) => something(type).length)] as const)
    .map(([path, told]): [string, Shape] => [
      path + (told.some(canMiss) ? '?' : ''),
      merge(told.map(shapeOf)),
    ])
    .filter(([, shape]) => shape !== TEXT && shape !== AS_IT_CAME);
  const isAtStart = ([path]: Entry) => atStart.includes(path.replace('?', ''));
  const first = new Set<string>();
  for (const [, shape] of answers.filter(isAtStart)) gather(shape, first);
  const records = Object.entries(types);
  await expect(
    textOf(
      answers.filter(isAtStart),
      records.filter(([name]) => first.has(name)),
    ),
  ).toMatchFileSnapshot('./toldAtStart.json');
  await expect(
    textOf(
      answers.filter((one) => !isAtStart(one)),
      records.filter(([name]) => !first.has(name)),
    ),
  ).toMatchFileSnapshot('./told.json');
});
