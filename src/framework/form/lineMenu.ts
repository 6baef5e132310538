import { pickMenuEntry } from '@/framework/list/pickMenuEntry';

interface LineMenuEntry {
  key: string;
  text: string;
  run: () => unknown;
}

interface LineMenuOptions {
  /** Usually the line's name. */
  title: string;
  open?: () => unknown;
  /** Names the first entry "İncele" in place of "Düzenle". */
  isReadOnly?: unknown;
  /** What lines of this kind offer besides. */
  extraEntries?: readonly LineMenuEntry[];
  /** Has to ask the user itself. Without it lines can't be removed. */
  remove?: () => unknown;
  /** Lets the user change the layout of all cards. */
  openDesigner?: () => unknown;
}

/**
 * Shows the menu of a line, runs what the user chooses, and waits until that is done. Does nothing if he closes the
 * menu.
 */
export async function chooseLineAction({
  title,
  open,
  isReadOnly,
  extraEntries = [],
  remove,
  openDesigner,
}: LineMenuOptions): Promise<void> {
  const entryIf = (key: string, text: string, run?: () => unknown): LineMenuEntry[] =>
    run ? [{ key, text, run }] : [];
  const entries = [
    ...(isReadOnly ? entryIf('incele', 'İncele', open) : entryIf('duzenle', 'Düzenle', open)),
    ...extraEntries,
    ...entryIf('sil', 'Sil', remove),
    ...entryIf('liste_tasarimi', 'Liste Tasarımı', openDesigner),
  ];
  await (await pickMenuEntry(title || 'İşlemler', entries))?.run();
}
