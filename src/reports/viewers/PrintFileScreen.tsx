import { useEffect } from 'react';
import { View } from 'react-native';
import { navigation } from '@/core/navigation';
import { printPdf } from '@/platform/printers';
import { askUser } from '@/ui/dialogs/dialogs';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

/** Opens the device's print dialog for a PDF that is on the device. The screen itself is empty. */
export function PrintFileScreen({ componentId, filePath }: { componentId: string; filePath: string }) {
  useEffect(() => {
    void printPdf(filePath).catch(() => askUser({ type: 'Warning', text: 'Hiçbir uygulama bulunamadı.' }));
  }, []);
  return (
    <View style={{ flex: 1 }}>
      <NuvNavbar title="Yazdır" onBack={() => navigation.pop(componentId)} />
    </View>
  );
}
