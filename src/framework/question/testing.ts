import { type Fact, factsBy, linesOf, type Rule } from './rules';

/** What the question before a save says of an open form, document or service form, line by line. */
export const asked = async (record: { facts(): Promise<readonly Fact[]> }): Promise<string[]> =>
  linesOf(await record.facts());

/** The same of some rules alone. */
export const says = async <T>(rules: readonly Rule<T>[] | undefined, of: T): Promise<string[]> =>
  linesOf(await factsBy(rules!, of));
