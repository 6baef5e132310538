// Finds mistakes with the server's records (src/core/records) that the compiler lets pass:
// - `===` between keys, which can be written as number and as text
// - `+` or `<` between decimal numbers, which are texts
// - a misspelt field in an object that a function returns, such as `({ set: { acikalma: 'x' } })`, or in
//   `...statesFor('tarih sat', {…})`
import { type Node, type SourceFile, SyntaxKind } from 'typescript/ast';
import { API } from 'typescript/sync';

const EQUALITY = /^[!=]==?$/;
const TEXT_OPERATORS = /^(\+|\+=|[<>]=?)$/;
/** Types whose names are fields of one record, as an editor shows them. */
const FIELDS_OF_RECORD = /^(FormValues|NewValues|FieldStates)<\w+>( \| (undefined|null|void))*$/;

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
      const fieldNames = names.filter((name: string) => /^_?[a-z][a-z\d_]+$/.test(name));
      if (fieldNames.length) objects.push({ file, node, names: fieldNames });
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
const place = (file: SourceFile, node: Node): string =>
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
  return why ? [`${place(file, left)} ${left.getText(file)} ${operator} ${right.getText(file)}: ${why}`] : [];
});

const expected = api.batch(...objects.map(({ node }) => checker.getContextualType.gen(node)));
const fieldsOf = new Map<unknown, Set<string>>();
for (const [i, { file, node, names }] of objects.entries()) {
  const type = expected[i];
  if (!type || !FIELDS_OF_RECORD.test(nameOf(type))) continue;
  if (!fieldsOf.has(type)) {
    const all = checker.getPropertiesOfType(checker.getNonNullableType(type)).map(({ name }) => name);
    fieldsOf.set(type, new Set(all));
  }
  const fields = fieldsOf.get(type)!;
  const unknown = names.filter(name => !fields.has(name));
  if (fields.size && unknown.length)
    faults.push(`${place(file, node)} ${nameOf(type)} has no ${unknown.join(', ')}`);
}

for (const fault of faults) console.error(fault);
api.close();
process.exit(faults.length ? 1 : 0);
