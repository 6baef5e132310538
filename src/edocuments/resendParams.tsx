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
import { describeEDocument } from './eDocumentAction';

/** States of envelopes that are on their way or have arrived, "" for none yet. */
const STATES_WITHOUT_FAILURE = ['', 'UNKN', '1000', '1100', '1200', '1210', '1220', '1300', '1163'];
/** Whether the document's envelope came back, so that it may be sent again. */
export const hasDeliveryFailed = ({ zarfdurum }: AnyElectronicDocumentRow): boolean =>
  !STATES_WITHOUT_FAILURE.includes(String(zarfdurum ?? ''));

/** Returns the address that the document has, then all others; each once, without empty ones. */
export const addressChoices = (usedAddress: unknown, otherAddresses: unknown[]): string[] => [
  ...new Set([usedAddress, ...otherAddresses].map(one => String(one ?? '')).filter(Boolean)),
];

/** The mailbox that a document goes to, and the address it is sent from, "" if there is none. */
export interface DeliveryAddresses extends Pick<ElectronicDocument, 'postakutusu' | 'gondericibirim'> {}

const optionsOf = (texts: string[]) => texts.map((text, at) => [at, text] as const);

function DeliveryAddressesDialog({
  documentText,
  mailboxes,
  senderAddresses,
  close,
}: {
  documentText: string;
  mailboxes: string[];
  senderAddresses: string[];
  close: (chosen?: DeliveryAddresses) => void;
}) {
  const [mailboxIndex, setMailboxIndex] = useState(0);
  const [senderIndex, setSenderIndex] = useState(0);
  return (
    <DialogBox
      title="efa0185"
      buttons={[
        {
          text: 'Gönder',
          color: colors.ACTIONPOSITIVE,
          onPress: () =>
            close({
              postakutusu: mailboxes[mailboxIndex]!,
              gondericibirim: senderAddresses[senderIndex] ?? '',
            }),
        },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <Text style={styles.documentText}>{documentText}</Text>
      <NuvCombo
        label="Posta Kutusu"
        options={optionsOf(mailboxes)}
        value={mailboxIndex}
        onChange={setMailboxIndex}
      />
      <NuvCombo
        label="efa0184"
        options={optionsOf(senderAddresses)}
        value={senderIndex}
        onChange={setSenderIndex}
      />
    </DialogBox>
  );
}

/** Shows which document it is about, and lets the user choose a mailbox and a sender; the first ones are preset. */
type AskForAddresses = (
  documentText: string,
  mailboxes: string[],
  senderAddresses: string[],
) => Promise<DeliveryAddresses | undefined>;
const askForAddresses: AskForAddresses = (documentText, mailboxes, senderAddresses) =>
  openDialog<DeliveryAddresses>('efa0185', close => (
    <DeliveryAddressesDialog
      documentText={documentText}
      mailboxes={mailboxes}
      senderAddresses={senderAddresses}
      close={close}
    />
  ));

const styles = StyleSheet.create({
  documentText: {
    fontSize: fonts.FONTSIZETEXTMODAL,
    lineHeight: 24,
    color: colors.TEXTMODAL,
    textAlign: 'center',
    paddingBottom: 12,
  },
});

/**
 * Returns an action's `createParams` for sending a document again whose envelope came back. It lets the user choose one
 * of the receiver's mailboxes, and tells him if there is none, or if the envelope is on its way or has arrived.
 * `integratorSettings()` has the senders in `gblist`.
 */
export const resendParams =
  (
    numberField: keyof AnyElectronicDocumentRow,
    mailboxMethod: string,
    integratorSettings: () => unknown,
    askForDelivery: AskForAddresses = askForAddresses,
  ) =>
  async (row: AnyElectronicDocumentRow, app: AppServices): Promise<Params | undefined> => {
    if (!hasDeliveryFailed(row)) {
      void app.askUser('Uyarı!', 'efa0182', ['Tamam'], 'Error');
      return undefined;
    }
    const vergitcno = row.cariverginumarasi || row.caritckimlikno;
    const outcome = await waitWithProgress(
      'Posta Kutusu Yükleniyor',
      app.callServer<ElectronicMailbox[]>(mailboxMethod, { vergitcno }),
    );
    if (outcome?.state !== 'done') return undefined;
    const registeredMailboxes = outcome.reply.result ?? [];
    const mailboxes = addressChoices(
      row.postakutusu,
      registeredMailboxes.map(one => one.postakutusuadresi),
    );
    if (!mailboxes.length) {
      app.showMessage('Alıcının kayıtlı bir posta kutusu yok.');
      return undefined;
    }
    const senderAddresses = (integratorSettings() as { gblist?: unknown[] } | undefined)?.gblist ?? [];
    const chosen = await askForDelivery(
      describeEDocument(row, numberField),
      mailboxes,
      addressChoices(row.gondericibirim, senderAddresses),
    );
    return chosen && { keys: [row._key], tekrarGonder: true, ...chosen };
  };
