/** Import this first: makes Node find modules named "@/…", as the areas' examples.ts name theirs. */
import { registerHooks } from 'node:module';

const source = new URL('../../src/', import.meta.url);

registerHooks({
  resolve: (name, context, next) =>
    next(name.startsWith('@/') ? new URL(`${name.slice(2)}.ts`, source).href : name, context),
});
