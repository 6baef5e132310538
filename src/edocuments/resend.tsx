/*
 * Prepares the parameters for sending a document again and leaves the sending to the caller, for
 * whom undefined means that there is nothing to send. `newEnvelope` checks the envelope's state,
 * loads the receiver's mailboxes, and then lets the user choose in `RouteBox`; each of these steps
 * can end the run. The dialog keeps positions in the address lists and turns them into texts only
 * when the user confirms.
 */
import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type {
  AnyElectronicDocumentRow,
  ElectronicDocument,
  ElectronicMailbox,
} from '@/core/records/edocuments';
import type { AppServices } from '@/framework/appServices';
import type { Params } from '@/framework/list/types';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { nameIn } from './operations';

/** Envelopes that are on their way or have arrived. All others came back, and their document may go out again. */
const ON_THEIR_WAY = ['', 'UNKN', '1000', '1100', '1200', '1210', '1220', '1300', '1163'];
/**
 * A missing state becomes "" and a number becomes text, so null and 1200 both give false. A code
 * that is not listed, such as 1400, gives true.
 */
export const cameBack = ({ zarfdurum }: AnyElectronicDocumentRow): boolean =>
  !ON_THEIR_WAY.includes(String(zarfdurum ?? ''));

/** The document's own address first, each one once. */
export const addresses = (own: unknown, others: unknown[]): string[] => [
  ...new Set([own, ...others].map(one => String(one ?? '')).filter(Boolean)),
];

export interface Route extends Pick<ElectronicDocument, 'postakutusu' | 'gondericibirim'> {}

/**
 * Pairs each text with its position: ['a', 'b'] becomes [[0, 'a'], [1, 'b']].
 */
const optionsOf = (texts: string[]) => texts.map((text, at) => [at, text] as const);

function RouteBox({
  about,
  boxes,
  units,
  close,
}: {
  about: string;
  /**
   * Must not be empty, since confirming takes an entry from it. `newEnvelope` returns early when
   * there is none.
   */
  boxes: string[];
  units: string[];
  /**
   * Called without a route when the user cancels.
   */
  close: (route?: Route) => void;
}) {
  // Position 0 is the document's own mailbox if it has one, because `addresses` puts that first.
  const [box, setBox] = useState(0);
  const [unit, setUnit] = useState(0);
  return (
    <DialogBox
      title="efa0185"
      buttons={[
        {
          text: 'Gönder',
          color: colors.ACTIONPOSITIVE,
          onPress: () => close({ postakutusu: boxes[box]!, gondericibirim: units[unit] ?? '' }),
        },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <Text style={styles.about}>{about}</Text>
      <NuvCombo label="Posta Kutusu" options={optionsOf(boxes)} value={box} onChange={setBox} />
      <NuvCombo label="efa0184" options={optionsOf(units)} value={unit} onChange={setUnit} />
    </DialogBox>
  );
}

type AskRoute = (about: string, boxes: string[], units: string[]) => Promise<Route | undefined>;
const askRoute: AskRoute = (about, boxes, units) =>
  openDialog<Route>('efa0185', close => <RouteBox about={about} boxes={boxes} units={units} close={close} />);

const styles = StyleSheet.create({
  about: {
    fontSize: fonts.FONTSIZETEXTMODAL,
    lineHeight: 24,
    color: colors.TEXTMODAL,
    textAlign: 'center',
    paddingBottom: 12,
  },
});

/** A document whose envelope came back goes out in a new one, to a mailbox that its receiver has. */
export const newEnvelope =
  (
    number: keyof AnyElectronicDocumentRow,
    method: string,
    senders: () => unknown,
    choose: AskRoute = askRoute,
  ) =>
  async (row: AnyElectronicDocumentRow, app: AppServices): Promise<Params | undefined> => {
    if (!cameBack(row)) {
      void app.askUser('Uyarı!', 'efa0182', ['Tamam'], 'Error');
      return undefined;
    }
    // With `||`, an empty `cariverginumarasi` also gives way to `caritckimlikno`; `??` would keep
    // the empty text.
    const vergitcno = row.cariverginumarasi || row.caritckimlikno;
    const known = await waitWithProgress(
      'Posta Kutusu Yükleniyor',
      app.callServer<ElectronicMailbox[]>(method, { vergitcno }),
    );
    if (known?.state !== 'done') return undefined;
    // A reply without a result counts as no mailboxes, so the document's own one can still be
    // offered.
    const found = known.reply.result ?? [];
    const boxes = addresses(
      row.postakutusu,
      found.map(one => one.postakutusuadresi),
    );
    if (!boxes.length) {
      app.showMessage('Alıcının kayıtlı bir posta kutusu yok.');
      return undefined;
    }
    // Read at each call, not when the action is built, so settings loaded later are found. Missing
    // settings give an empty list.
    const units = (senders() as { gblist?: unknown[] } | undefined)?.gblist ?? [];
    const route = await choose(nameIn(row, number), boxes, addresses(row.gondericibirim, units));
    // Cancelling passes undefined on instead of parameters.
    return route && { keys: [row._key], tekrarGonder: true, ...route };
  };
