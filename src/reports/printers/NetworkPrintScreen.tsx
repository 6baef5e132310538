/*
 * Shows a report's text with a field for a printer's address, and sends the text there as receipt
 * bytes. The address is parsed anew at each render, and the button works only while that gives a
 * target. The queue belongs to the module and not to the component, so prints begun from an
 * earlier opening of the screen still hold back later ones. The state of printing goes from "runs"
 * to "waits" and back if the queue has to wait, and is cleared at the end.
 */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { sendToNetworkPrinter } from '@/platform/printers';
import { storage } from '@/platform/storage';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { type PrinterProps, reportTextOf } from './BluetoothPrintScreen';
import { Preview } from './Preview';
import { createReceiptBytes } from './printerBytes';
import { createPrintQueue, parseAddress, WAITING_TEXT } from './printQueue';

const ADDRESS_STORAGE_NAME = 'termalPrinterIPAdress';
/** Receipt printers accept one connection at a time, so prints wait for each other. */
const printInTurn = createPrintQueue();

/** Prints a text report on a receipt printer in the network. Remembers the printer's address. */
export function NetworkPrintScreen(p: PrinterProps) {
  const text = useMemo(() => reportTextOf(p), []);
  const [address, setAddress] = useState('');
  const [printing, setPrinting] = useState<'waits' | 'runs'>();
  useEffect(() => {
    // The stored address may arrive after the user has begun to type, so what is typed wins.
    void storage.get(ADDRESS_STORAGE_NAME).then(stored => stored && setAddress(typed => typed || stored));
  }, []);
  const target = parseAddress(address);

  /**
   * Stores the address on the device and prints the report there, after the prints that are still running. Tells the
   * user whether that has worked.
   */
  async function print() {
    if (!target) return;
    setPrinting('runs');
    // If storing fails, the print goes on: only the remembered address is lost.
    await storage.set(ADDRESS_STORAGE_NAME, address).catch(() => {});
    try {
      await printInTurn(
        () => {
          // Replaces the "waits" that the queue's other callback may have set, now that this print
          // has its turn.
          setPrinting('runs');
          return sendToNetworkPrinter(target.host, target.port, createReceiptBytes(text));
        },
        () => setPrinting('waits'),
      );
      infoPanel.updatePanel('Yazıcıya gönderildi.', 'Success');
    } catch {
      // Reached if either the wait in the queue or the sending rejects.
      infoPanel.updatePanel('Cihaz ile bağlantı kurulamadı.', 'Error');
    }
    setPrinting(undefined);
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="Yazdır" onBack={() => navigation.pop(p.componentId)} />
      <View style={styles.body}>
        <NuvTextInput
          label="Yazıcı Adresi"
          placeholder="192.168.1.50:9100"
          upper={false}
          value={address}
          error={address && !target ? 'Adres ve port: 192.168.1.50:9100' : undefined}
          onChange={typed => setAddress(typed ?? '')}
        />
        <NuvButton
          text={translate._('Yazdır')}
          icon="print"
          color={colors.ACTIONPOSITIVE}
          disabled={!target || !!printing}
          onPress={() => void print()}
        />
        {printing ? (
          <Text role="status" style={styles.status}>
            {translate._(printing === 'waits' ? WAITING_TEXT : 'Yazdırılıyor')}
          </Text>
        ) : null}
      </View>
      <Preview text={text} />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 12, borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  status: { marginTop: 8, textAlign: 'center', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
