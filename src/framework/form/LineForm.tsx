import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation, useScreenModel } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { appServices } from '@/framework/appServices';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import type { LineFormParams } from './formSteps';
import { LineScreen } from './LineScreen';
import { OpenLine } from './openLine';
import type { LineFormDefinition } from './types';

type LineFormProps = Partial<LineFormParams> & {
  componentId: string;
  def: LineFormDefinition;
  app?: AppServices;
};

/**
 * Shows the form of one line, opened from the form that the line belongs to. Opened in any other way, it only says so.
 */
export function LineForm({ componentId, def, app = appServices, ...opening }: LineFormProps) {
  const { parentForm, linesField } = opening;
  if (!parentForm || !linesField) {
    return (
      <View style={styles.screen}>
        <NuvNavbar title={def.title ?? ''} onBack={() => navigation.pop(componentId)} />
        <Text style={styles.text}>{translate._('Bu sayfa, satırın ait olduğu formdan açılır.')}</Text>
      </View>
    );
  }
  return <OpenedLineForm {...{ componentId, def, app }} opening={opening as LineFormParams} />;
}

/** Shows the line's form, and answers the opener with the line when the user saves it. */
function OpenedLineForm(p: {
  componentId: string;
  def: LineFormDefinition;
  app: AppServices;
  opening: LineFormParams;
}) {
  const open = useScreenModel(
    p.componentId,
    () => new OpenLine(p.def, p.opening, p.app, answer => navigation.closeWithAnswer(p.componentId, answer)),
  );
  return <LineScreen open={open} title={p.def.title ?? p.opening.title} />;
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  text: { padding: 24, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
});
