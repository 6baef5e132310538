import type { Page } from '@/framework/form/template';

/** The server's template has titles that say something else here; those of one model are replaced by these. */
export const changeTitles =
  (model: string, titles: Record<string, string>) =>
  (pages: Page[]): void => {
    for (const page of pages)
      if (page.modelname === model)
        for (const field of page.alanlar) field.title = titles[field.title ?? ''] ?? field.title;
  };
