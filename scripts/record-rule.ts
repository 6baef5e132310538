// Part of `npm run types`. Finds mistakes with the server's records (src/core/records) that the compiler lets pass:
// - `===` between two record keys: the same key can be a number in one answer and a text in another
// - `+` or `<` between amounts or quantities of the server (type `Decimal`), which are texts
// - a misspelt field in an object that a function returns, such as `({ set: { acikalma: 'x' } })` or
//   `rows.map((row): AccountRow => ({ ...row, unvna: '' }))`, or in `...statesFor('tarih sat', {…})`
// - a misspelt property of a field's state, such as `{ show: false }`, also in `Object.fromEntries(…)`
// - a misspelt field in a text of a definition, such as `on: 'mikatr'`
// It collects all such places in src, asks the compiler for their types, and prints the mistakes with file and line.
import { readdirSync, readFileSync } from 'node:fs';
import { type Node, type SourceFile, SyntaxKind } from 'typescript/ast';
import { API, type TypeReference } from 'typescript/sync';

const EQUALITY = /^[!=]==?$/;
const TEXT_OPERATORS = /^(\+|\+=|[<>]=?)$/;
const RECORDS = `${import.meta.dirname}/../src/core/records`;
/** Names of the records' types, such as AccountRow, without those that have numbered fields of any number. */
const recordNames = readdirSync(RECORDS)
  .filter(name => !/^values|test/.test(name))
  .flatMap(name =>
    readFileSync(`${RECORDS}/${name}`, 'utf8')
      .split(/^export (?:interface|type) /m)
      .slice(1),
  )
  .filter(declaration => !/^ {2}\[/m.test(declaration))
  .map(declaration => /^\w+/.exec(declaration)![0]);
/** Types of objects whose property names are fields of a record, written as an editor shows them. */
const FIELDS_OF_RECORD = new RegExp(
  `^(FieldState|(FormValues|NewValues|FieldStates|ConvertedRecord)<\\w+( & \\w+)*>|((Partial|Linked)<)?(${recordNames.join('|')})>?)( \\| (undefined|null|void))*$`,
);

/** What a field's state can say: `shown`, `locked` … */
const STATE_PROPERTIES = [
  .../^export interface FieldState \{$.*?^\}$/ms
    .exec(readFileSync(`${import.meta.dirname}/../src/framework/form/types.ts`, 'utf8'))![0]
    .matchAll(/^ {2}(\w+)\?:/gm),
].map(([, name]) => name!);

/** Types of definitions whose first type argument is a record. */
const DEFINITION = /^(FieldRule|LinkedFields|FormDefinition|LineFormDefinition)<[A-Z]/;
/** Properties of such definitions that name fields in texts, separated by spaces: `on: 'miktar fiyat'`. */
const LISTS_OF_FIELDS =
  /^(on|dependsOn|fields|defaultSources|fillsLookups|leadingFields|resetInCopy|keptForNextLine|mergeTogether)$/;
/** What `on` can name besides fields. */
const EVENT = /^(open|day|missing|scan|tab:.*|press:.*|\$.*)$/;

const api = new API({ cwd: `${import.meta.dirname}/..` });
const [project] = api.createSnapshot({ openProjects: ['src/tsconfig.json'] }).getProjects();
const { program, checker } = project!;

/** A comparison or calculation, such as `a === b`. */
interface Operation {
  file: SourceFile;
  operator: string;
  left: Node;
  right: Node;
}
/** An object in braces, with the names in it that have to be fields of a record. */
interface ObjectWithFields {
  file: SourceFile;
  node: any;
  names: string[];
}
const operations: Operation[] = [];
/** All objects, with their property names. */
const objects: ObjectWithFields[] = [];
/** Objects that may be definitions, with the field names in their texts. */
const definitions: ObjectWithFields[] = [];
/** Values in `Object.fromEntries(…)`, each with the object that it becomes part of. */
const entryValues: (ObjectWithFields & { value: Node })[] = [];

/**
 * Returns ['tarih', 'saat'] for `...statesFor('tarih saat', {…})`, also if it is part of a condition. [] for anything
 * else.
 */
function namesInStatesFor(spread: any): string[] {
  const names: string[] = [];
  const visit = (node: any): void => {
    if (node.kind === SyntaxKind.CallExpression && /^(statesFor|lockedWhen)$/.test(node.expression.text)) {
      const [text] = node.arguments;
      if (text.kind === SyntaxKind.StringLiteral) names.push(...text.text.split(' '));
    }
    // `lockedWhen(…)._key_scf_cari` is the state of one field.
    if (node.kind !== SyntaxKind.ObjectLiteralExpression && node.kind !== SyntaxKind.PropertyAccessExpression)
      node.forEachChild(visit);
  };
  visit(spread);
  return names;
}

/** Returns an object's property names that can be fields, with those of `...statesFor('tarih saat', {…})`. */
const namesIn = ({ properties }: any): string[] =>
  properties
    .flatMap((one: any) =>
      one.kind === SyntaxKind.SpreadAssignment ? namesInStatesFor(one) : (one.name?.text ?? ''),
    )
    .filter((name: string) => /^[a-z_]\w*$/.test(name));

/** Returns the fields that an object names in texts, such as ['miktar', 'fiyat'] for `{ on: 'miktar fiyat' }`. */
function fieldsInTexts({ properties }: any): string[] {
  const lists = properties.filter((one: any) => LISTS_OF_FIELDS.test(one.name?.text ?? ''));
  return lists
    .flatMap(({ initializer }: any) => initializer?.elements ?? [initializer])
    .filter((one: any) => one?.kind === SyntaxKind.StringLiteral)
    .flatMap(({ text }: any) => text.split(' '))
    .filter((name: string) => !EVENT.test(name));
}

/** Returns the objects that are values in pairs, such as `{ locked: true }` in `names.map(one => [one, { locked: true }])`. */
function valuesInPairs(node: any, isValue = false): any[] {
  if (node.kind === SyntaxKind.ObjectLiteralExpression) return isValue ? [node] : [];
  const found: any[] = [];
  const isPair = node.kind === SyntaxKind.ArrayLiteralExpression && node.elements.length === 2;
  node.forEachChild((child: any) => {
    found.push(...valuesInPairs(child, isValue || (isPair && child === node.elements[1])));
  });
  return found;
}

// Collect all places to check.
for (const fileName of program.getRootFileNames()) {
  // Files without records and keys are left out, to be quick.
  if (!/core\/records|\bKey\b|_key|fieldStates/i.test(readFileSync(fileName, 'utf8'))) continue;
  const file = program.getSourceFile(fileName)!;
  /** `owner`: the object that the node is spread into. */
  const visit = (node: any, owner?: any): void => {
    // Styles have no records.
    if (node.kind === SyntaxKind.CallExpression && node.expression.getText(file) === 'StyleSheet.create')
      return;
    if (node.kind === SyntaxKind.BinaryExpression && node.left.kind !== SyntaxKind.TypeOfExpression) {
      const operator = node.operatorToken.getText(file);
      if (EQUALITY.test(operator) || TEXT_OPERATORS.test(operator))
        operations.push({ file, operator, left: node.left, right: node.right });
    }
    const isObject = node.kind === SyntaxKind.ObjectLiteralExpression;
    if (isObject) {
      const fieldNames = namesIn(node);
      if (fieldNames.length) objects.push({ file, node, names: fieldNames });
      const namesInTexts = fieldsInTexts(node);
      if (namesInTexts.length) definitions.push({ file, node, names: namesInTexts });
    }
    if (node.kind === SyntaxKind.CallExpression && node.expression.getText(file) === 'Object.fromEntries')
      for (const value of valuesInPairs(node.arguments[0]))
        entryValues.push({ file, node: owner ?? node, value, names: namesIn(value) });
    node.forEachChild((child: any) =>
      visit(child, child.kind === SyntaxKind.SpreadAssignment ? node : isObject ? undefined : owner),
    );
  };
  file.forEachChild((node: any) => visit(node));
}

const typeNames = new Map<unknown, string>();
/** Returns a type's name as an editor shows it, such as "FormValues<AccountRow> | undefined". */
function nameOf(type: any): string {
  if (!typeNames.has(type)) typeNames.set(type, checker.typeToString(type));
  return typeNames.get(type)!;
}
/** Returns a place as "src/cash/slip.ts:12", with the whole path. */
const placeOf = (file: SourceFile, node: Node): string =>
  `${file.fileName}:${file.text.slice(0, node.getStart(file)).split('\n').length}`;

// Check the operations. One call for all types is much faster than one for each.
const types = checker.getTypeAtLocation(operations.flatMap(({ left, right }) => [left, right]));
const faults = operations.flatMap(({ file, operator, left, right }, i) => {
  const sides = [nameOf(types[2 * i]), nameOf(types[2 * i + 1])];
  const areKeys =
    sides.some(type => /\b(Key|bigint)\b/.test(type)) && !sides.some(type => /^(undefined|null)$/.test(type));
  const areNumbers =
    sides.every(type => /^(Decimal|number)( \| (undefined|null))*$/.test(type)) &&
    sides.some(type => type.startsWith('Decimal'));
  const why = EQUALITY.test(operator)
    ? areKeys && 'a key can be written in several ways: compare with `sameKey`'
    : areNumbers && 'a decimal number of the server is a text: compute with `toBig`';
  return why
    ? [`${placeOf(file, left)} ${left.getText(file)} ${operator} ${right.getText(file)}: ${why}`]
    : [];
});

const fieldsOf = new Map<unknown, Set<string>>();
/**
 * Adds a mistake if the type lacks some of the object's names. A type without declared fields, such as `Row`, accepts
 * any.
 */
function checkNames({ file, node, names }: ObjectWithFields, type: any): void {
  if (!fieldsOf.has(type)) {
    const all = checker.getPropertiesOfType(checker.getNonNullableType(type)).map(({ name }) => name);
    fieldsOf.set(type, new Set(all));
  }
  const fields = fieldsOf.get(type)!;
  const unknown = names.filter(name => !fields.has(name));
  if (fields.size && unknown.length)
    faults.push(`${placeOf(file, node)} ${nameOf(type)} has no ${unknown.join(', ')}`);
}
/** Returns for each object the type that the code around it expects. Undefined if it expects none. */
const expectedTypes = (all: ObjectWithFields[]) =>
  api.batch(...all.map(({ node }) => checker.getContextualType.gen(node)));
for (const [i, type] of expectedTypes(objects).entries())
  if (type && FIELDS_OF_RECORD.test(nameOf(type))) checkNames(objects[i]!, type);
for (const [i, type] of expectedTypes(entryValues).entries()) {
  const { file, value, names } = entryValues[i]!;
  const unknown = names.filter(name => !STATE_PROPERTIES.includes(name));
  if (type && nameOf(type).startsWith('FieldStates') && unknown.length)
    faults.push(`${placeOf(file, value)} FieldState has no ${unknown.join(', ')}`);
}
for (const [i, type] of expectedTypes(definitions).entries())
  if (type && DEFINITION.test(nameOf(type)))
    checkNames(definitions[i]!, checker.getTypeArguments(type as TypeReference)[0]);

for (const fault of faults) console.error(fault);
api.close();
process.exit(faults.length ? 1 : 0);
