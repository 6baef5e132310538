import { pickMenuEntry } from '@/framework/list/pickMenuEntry';

interface LineMenuEntry {
  key: string;
  text: string;
  run: () => unknown;
}

interface LineMenuOptions {
  /** What people call the line. */
  title: string;
  open?: () => unknown;
  /** It opens only to be looked at. */
  isReadOnly?: unknown;
  /** What lines of this kind offer besides. */
  extraEntries?: readonly LineMenuEntry[];
  /** Asks before; without it the line stays. */
  remove?: () => unknown;
  /** Lays out the cards of all lines. */
  openDesigner?: () => unknown;
}

/** What can be done with a line of any record. */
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
