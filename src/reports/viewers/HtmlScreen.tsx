import { View } from 'react-native';
import { navigation } from '@/core/navigation';
import { HtmlView } from '@/ui/files/HtmlView';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

interface Props {
  componentId: string;
  content: string;
  pageTitle: string;
}

export function HtmlScreen({ componentId, content, pageTitle }: Props) {
  return (
    <View style={{ flex: 1 }}>
      <NuvNavbar title={pageTitle} onBack={() => navigation.pop(componentId)} />
      <HtmlView html={content} title={pageTitle} />
    </View>
  );
}
