import type { Page } from '@/framework/form/template';

/**
 * Returns a function for `adaptPages` that gives fields of one table other titles: `titles` has the new ones by the old
 * ones.
 */
export const changeTitles =
  (model: string, titles: Record<string, string>) =>
  (pages: Page[]): void => {
    for (const page of pages)
      if (page.modelname === model)
        for (const field of page.alanlar) field.title = titles[field.title ?? ''] ?? field.title;
  };
