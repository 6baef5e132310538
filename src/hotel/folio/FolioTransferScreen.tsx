import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { type Big, toBigOrZero } from '@/core/numbers';
import type { FolioMovement, Reservation } from '@/core/records/hotel';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import {
  listArguments,
  resultOf,
  rowsOf,
  type ServerCall,
  SHORT_TIMEOUT_MS,
  webservice,
} from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { appServices } from '@/framework/appServices';
import { large, type RuleAnswer } from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import { fetchHasCheckedOut } from '@/framework/records/hotelStay';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { showWarningDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker } from '@/ui/fields/NuvDatePicker';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';

interface Props {
  componentId: string;
  _key: Key;
  odano: string;
  /** The stays to which charges can be moved. */
  hedefFolyo: [key: Key, label: string][];
  /** The hotel's day. */
  programtarihi: string;
  /** The first day whose charges are moved, until the user chooses another. */
  baslangic: string;
}

const PAYERS = [
  ['A', 'Acente'],
  ['E', 'Ekstra'],
] as const;

/**
 * Asks the server whether one of the two guests has left since the screen was opened. Returns the text that says why
 * nothing can be moved, for the caller to show; undefined if all is well. If the target can't be read nothing can be
 * moved either; a source that can't be read counts as still there.
 */
export async function fetchTransferProblem(
  call: ServerCall,
  sourceStay: unknown,
  targetStay: unknown,
): Promise<string | undefined> {
  const [isClosed, target] = await Promise.all([
    fetchHasCheckedOut(sourceStay, call),
    call('ote_rezervasyonkarti_getir', { key: targetStay }),
  ]);
  if (isClosed) return 'Misafir ayrılmış, hesabı kapanmış.';
  const stay = resultOf<Reservation>(target);
  if (!stay) return 'Hedef folyo okunamadı, hiçbir şey aktarılmadı.';
  return stay.durum === 'K' ? undefined : 'Hedef misafir ayrılmış, hiçbir şey aktarılmadı.';
}

/**
 * Fetches what would be moved from a stay: charges less payments of the guest ("E") or agency ("A") in these days, both
 * included, as one text for each department: "Bar: 250,00 ₺". [] if there is nothing; undefined without an answer.
 * Shows no messages.
 */
export async function fetchChargesToMove(
  call: ServerCall,
  _key: unknown,
  { odemeturu, baslangic, bitis }: Record<'odemeturu' | 'baslangic' | 'bitis', string>,
): Promise<string[] | undefined> {
  const args = listArguments({ params: { _key } });
  const read = await call('ote_folyoislem_hareketleri_listele', args, { silent: true, ms: SHORT_TIMEOUT_MS });
  const rows = rowsOf<FolioMovement>(read);
  if (!rows) return undefined;
  const sums = new Map<string, Big>();
  for (const { tarih, departmanadi: name, yerelborc, yerelalacak, ...row } of rows) {
    const day = String(tarih).slice(0, 10);
    if (row.odemeturu !== odemeturu || day < baslangic || day > bitis) continue;
    sums.set(name, toBigOrZero(sums.get(name)).plus(toBigOrZero(yerelborc)).minus(toBigOrZero(yerelalacak)));
  }
  return [...sums].map(([name, sum]) =>
    [name, zxcommon.zxNumericEdit(sum, 'yerelpara')].filter(Boolean).join(': '),
  );
}

/** Moves charges from one stay to another, such as from the children's room to their parents'. */
export function FolioTransferScreen(props: Props) {
  const { componentId, _key, odano, hedefFolyo, programtarihi, baslangic } = props;
  const [kart, setKart] = useState({
    transfernedeni: '',
    hedefrezkey: hedefFolyo[0]?.[0],
    odemeturu: 'E',
    baslangic,
    bitis: data.donem_bitis_tarihi,
    Transfertarihi: programtarihi,
  });
  const [isBusy, setIsBusy] = useState(false);
  const change = (part: Partial<typeof kart>) => setKart(now => ({ ...now, ...part }));

  /**
   * Fetches what would be moved, and returns it for the question. Undefined if it couldn't be read, after telling the
   * user: then he isn't asked.
   */
  async function fetchConfirmationLines(): Promise<RuleAnswer> {
    const [, target] = hedefFolyo.find(([key]) => sameKey(key, kart.hedefrezkey)) ?? [];
    const kind = PAYERS.find(([code]) => code === kart.odemeturu)?.[1];
    setIsBusy(true);
    const charges = await fetchChargesToMove(webservice.call, _key, kart);
    setIsBusy(false);
    if (!charges) await showWarningDialog('Folyo hareketleri okunamadı, hiçbir şey aktarılmadı.');
    return charges && [large(`Oda ${odano} (${translate._(kind ?? '')}) → ${target}`), charges];
  }

  /**
   * Asks the user, checks that both guests are still there, moves the charges on the server and closes the screen.
   * After a failure the screen stays open and the user reads why.
   */
  async function confirmAndTransfer() {
    const text = 'Folyo hareketleri aktarılacak. Devam edilsin mi?';
    const question = ['Folyo Transfer', text, 'Transfer Et'] as const;
    if (!(await confirmWithLines(appServices, question, fetchConfirmationLines))) return;
    setIsBusy(true);
    const problem = await fetchTransferProblem(webservice.call, _key, kart.hedefrezkey);
    if (problem) {
      setIsBusy(false);
      return void (await showWarningDialog(problem));
    }
    const answer = await webservice.call('ote_folyotransfer_islemi', { kart: { ...kart, rezkeys: [_key] } });
    setIsBusy(false);
    if (answer.state === 'refused') return;
    if (answer.state === 'unknown')
      return void (await showWarningDialog(
        'Sunucudan cevap gelmedi. Transfer yapılmış olabilir; tekrar göndermeden önce folyoya bakın.',
      ));
    infoPanel.updatePanel('Başarılı', 'Success');
    savedChanges.reloadLists();
    navigation.pop(componentId);
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="Folyo Transfer" onBack={() => navigation.pop(componentId)} />
      <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled">
        <NuvTextInput label="Kaynak Folyolar" readonly value={odano} onChange={() => {}} />
        <NuvCombo
          label="İşlem Türü"
          options={PAYERS}
          value={kart.odemeturu}
          onChange={odemeturu => change({ odemeturu })}
        />
        <NuvCombo
          label="Hedef Folyo"
          options={hedefFolyo.map(([key, label]) => [keyText(key), label] as const)}
          value={keyText(kart.hedefrezkey)}
          onChange={hedefrezkey => change({ hedefrezkey })}
        />
        <NuvDatePicker
          label="İşlem Tarihi Aralığı"
          clearable={false}
          value={kart.baslangic}
          onChange={day => change({ baslangic: day ?? kart.baslangic })}
        />
        <NuvDatePicker
          label="Bitiş"
          clearable={false}
          value={kart.bitis}
          onChange={day => change({ bitis: day ?? kart.bitis })}
        />
        <NuvTextInput
          label="Transfer Nedeni"
          value={kart.transfernedeni}
          onChange={text => change({ transfernedeni: text ?? '' })}
        />
        <NuvDatePicker
          label="Transfer Tarihi"
          clearable={false}
          value={kart.Transfertarihi}
          onChange={day => change({ Transfertarihi: day ?? kart.Transfertarihi })}
        />
        <NuvButton
          text={translate._('Transfer Et')}
          disabled={isBusy}
          onPress={() => void confirmAndTransfer()}
        />
      </ScrollView>
      <NuvSpinner visible={isBusy} />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  form: { padding: 16, width: '100%', maxWidth: 560, alignSelf: 'center' },
});
