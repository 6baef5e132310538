import { pickMenuEntry } from '@/framework/list/pickMenuEntry';

interface Entry {
  key: string;
  text: string;
  run: () => unknown;
}

interface LineMenu {
  /** What people call the line. */
  name: string;
  open?: () => unknown;
  /** It opens only to be looked at. */
  looks?: unknown;
  /** What lines of this kind offer besides. */
  own?: readonly Entry[];
  /** Asks before; without it the line stays. */
  remove?: () => unknown;
  /** Lays out the cards of all lines. */
  design?: () => unknown;
}

/** What can be done with a line of any record. */
export async function showLineMenu({ name, open, looks, own = [], remove, design }: LineMenu): Promise<void> {
  const entry = (key: string, text: string, run?: () => unknown): Entry[] =>
    run ? [{ key, text, run }] : [];
  const entries = [
    ...(looks ? entry('incele', 'İncele', open) : entry('duzenle', 'Düzenle', open)),
    ...own,
    ...entry('sil', 'Sil', remove),
    ...entry('liste_tasarimi', 'Liste Tasarımı', design),
  ];
  await (await pickMenuEntry(name || 'İşlemler', entries))?.run();
}
