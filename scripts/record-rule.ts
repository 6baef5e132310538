// Finds mistakes with the server's records (src/core/records) that the compiler lets pass:
// - `===` between keys, which can be written as number and as text
// - `+` or `<` between decimal numbers, which are texts
// - a misspelt field in an object that a function returns, such as `({ set: { acikalma: 'x' } })`, or in
//   `...statesFor('tarih sat', {…})`
// - a misspelt field in a text of a definition, such as `on: 'mikatr'`
import { type Node, type SourceFile, SyntaxKind } from 'typescript/ast';
import { API, type TypeReference } from 'typescript/sync';

const EQUALITY = /^[!=]==?$/;
const TEXT_OPERATORS = /^(\+|\+=|[<>]=?)$/;
/** Types whose names are fields of one record, as an editor shows them. */
const FIELDS_OF_RECORD = /^(FormValues|NewValues|FieldStates)<\w+>( \| (undefined|null|void))*$/;

/** Definitions whose first type argument is a record, and their members that hold names of its fields as texts. */
const DEFINITION = /^(FieldRule|LinkedFields|FormDefinition|LineFormDefinition)<[A-Z]/;
const LISTS_OF_FIELDS =
  /^(on|dependsOn|fields|defaultSources|fillsLookups|leadingFields|resetInCopy|keptForNextLine|mergeTogether)$/;
const EVENT = /^(open|day|missing|scan|tab:.*|press:.*|\$.*)$/;

const api = new API({ cwd: `${import.meta.dirname}/..` });
const [project] = api.createSnapshot({ openProjects: ['src/tsconfig.json'] }).getProjects();
const { program, checker } = project!;

interface Operation {
  file: SourceFile;
  operator: string;
  left: Node;
  right: Node;
}
const operations: Operation[] = [];
/** Returns the names in `...statesFor('tarih saat', {…})`, also where that stands behind a condition. */
function namesInStatesFor(spread: any): string[] {
  const names: string[] = [];
  const visit = (node: any): void => {
    if (node.kind === SyntaxKind.CallExpression && /^(statesFor|lockedWhen)$/.test(node.expression.text)) {
      const [text] = node.arguments;
      if (text.kind === SyntaxKind.StringLiteral) names.push(...text.text.split(' '));
    }
    if (node.kind !== SyntaxKind.ObjectLiteralExpression) node.forEachChild(visit);
  };
  visit(spread);
  return names;
}
const objects: { file: SourceFile; node: any; names: string[] }[] = [];
const definitions: { file: SourceFile; node: any; names: string[] }[] = [];
/** Returns the texts in a definition that name fields. */
function fieldsInTexts({ properties }: any): string[] {
  const lists = properties.filter((one: any) => LISTS_OF_FIELDS.test(one.name?.text ?? ''));
  return lists
    .flatMap(({ initializer }: any) => initializer?.elements ?? [initializer])
    .filter((one: any) => one?.kind === SyntaxKind.StringLiteral)
    .flatMap(({ text }: any) => text.split(' '))
    .filter((name: string) => !EVENT.test(name));
}
for (const fileName of program.getRootFileNames()) {
  const file = program.getSourceFile(fileName)!;
  const visit = (node: any): void => {
    if (node.kind === SyntaxKind.BinaryExpression && node.left.kind !== SyntaxKind.TypeOfExpression) {
      const operator = node.operatorToken.getText(file);
      if (EQUALITY.test(operator) || TEXT_OPERATORS.test(operator))
        operations.push({ file, operator, left: node.left, right: node.right });
    }
    if (node.kind === SyntaxKind.ObjectLiteralExpression) {
      const names = node.properties.flatMap((one: any) =>
        one.kind === SyntaxKind.SpreadAssignment ? namesInStatesFor(one) : (one.name?.text ?? ''),
      );
      const fieldNames = names.filter((name: string) => /^[a-z_]\w*$/.test(name));
      if (fieldNames.length) objects.push({ file, node, names: fieldNames });
      const namesInTexts = fieldsInTexts(node);
      if (namesInTexts.length) definitions.push({ file, node, names: namesInTexts });
    }
    node.forEachChild(visit);
  };
  file.forEachChild(visit);
}

const typeNames = new Map<unknown, string>();
/** Returns a type as an editor shows it. */
function nameOf(type: any): string {
  if (!typeNames.has(type)) typeNames.set(type, checker.typeToString(type));
  return typeNames.get(type)!;
}
const placeOf = (file: SourceFile, node: Node): string =>
  `${file.fileName}:${file.text.slice(0, node.getStart(file)).split('\n').length}`;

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
/** Reports names that the type has no fields for. A type without fields of its own has any. */
function checkNames({ file, node, names }: (typeof objects)[0], type: any): void {
  if (!fieldsOf.has(type)) {
    const all = checker.getPropertiesOfType(checker.getNonNullableType(type)).map(({ name }) => name);
    fieldsOf.set(type, new Set(all));
  }
  const fields = fieldsOf.get(type)!;
  const unknown = names.filter(name => !fields.has(name));
  if (fields.size && unknown.length)
    faults.push(`${placeOf(file, node)} ${nameOf(type)} has no ${unknown.join(', ')}`);
}
const expectedTypes = (all: typeof objects) =>
  api.batch(...all.map(({ node }) => checker.getContextualType.gen(node)));
for (const [i, type] of expectedTypes(objects).entries())
  if (type && FIELDS_OF_RECORD.test(nameOf(type))) checkNames(objects[i]!, type);
for (const [i, type] of expectedTypes(definitions).entries())
  if (type && DEFINITION.test(nameOf(type)))
    checkNames(definitions[i]!, checker.getTypeArguments(type as TypeReference)[0]);

for (const fault of faults) console.error(fault);
api.close();
process.exit(faults.length ? 1 : 0);
