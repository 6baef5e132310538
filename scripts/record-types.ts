// Prints the types in src/core/records as JSON: name, comment, and fields with their types. records.test.ts compares
// them with the demo company.
import { API, SymbolFlags } from 'typescript/sync';

const api = new API({ cwd: `${import.meta.dirname}/..` });
const [project] = api.createSnapshot({ openProjects: ['src/tsconfig.json'] }).getProjects();
const { program, checker } = project!;

const types = program
  .getRootFileNames()
  .filter(name => /core.records.(?!values)\w+\.ts$/.test(name))
  .flatMap(name => checker.getExportsOfModule(checker.getSymbolAtLocation(program.getSourceFile(name)!)!))
  .map(symbol => ({
    name: symbol.name,
    comment: checker.getDocumentationCommentOfSymbol(symbol),
    fields: checker.getPropertiesOfType(checker.getDeclaredTypeOfSymbol(symbol)).map(field => ({
      name: field.name,
      isOptional: (field.flags & SymbolFlags.Optional) !== 0,
      type: checker.typeToString(checker.getTypeOfSymbol(field)!),
    })),
  }));
console.log(JSON.stringify(types));
api.close();
