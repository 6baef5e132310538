import { useEffect } from 'react';
import { View } from 'react-native';
import { navigation } from '@/core/navigation';
import { printPdf } from '@/platform/printers';
import { askUser } from '@/ui/dialogs/dialogs';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

/** Hands a file of the device to its print dialog as it opens. */
export function Rpr1304({ componentId, filePath }: { componentId: string; filePath: string }) {
  useEffect(() => {
    void printPdf(filePath).catch(() => askUser({ type: 'Warning', text: 'Hiçbir uygulama bulunamadı.' }));
  }, []);
  return (
    <View style={{ flex: 1 }}>
      <NuvNavbar title="Yazdır" onBack={() => navigation.pop(componentId)} />
    </View>
  );
}
