import { type ComponentType, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import type { ListScreen } from '@/framework/list/define';
import { listService } from '@/framework/list/service';
import { CodeGate } from '@/ui/page/CodeGate';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

type Refusal = 'wrong' | 'passive' | 'unanswered';
const TEXTS: Record<Refusal, string | undefined> = {
  wrong: 'Operatör kodu bilgisi yanlış!',
  passive: 'Girilen operatör kodu pasif tekrar kontrol ediniz!',
  // Whoever made the call has said so.
  unanswered: undefined,
};

/** Why this operator can't work, or nothing. */
async function refusalOf(code: string): Promise<Refusal | undefined> {
  const wanted = [{ field: 'operatorkodu', operator: '=', value: code }];
  const rows = await listService.getListData('ure', 'ure_operator_listele', wanted, [], {});
  if (!rows) return 'unanswered';
  const operator = rows.findLast(row => String(row.operatorkodu) === code);
  return !operator ? 'wrong' : operator.durum === 'P' ? 'passive' : undefined;
}

function Gated({ List, ...props }: { List: ComponentType<any>; componentId: string }) {
  const [operatorKodu, setOperator] = useState('');
  if (operatorKodu) return <List {...props} operatorKodu={operatorKodu} />;

  async function enter(code: string) {
    const refusal = await refusalOf(code);
    if (!refusal) return void setOperator(code);
    const text = TEXTS[refusal];
    if (text) infoPanel.updatePanel(text, 'Warning');
    return code;
  }
  return (
    <View style={styles.screen}>
      <NuvNavbar title="İş Emirleri Listesi" onBack={() => navigation.pop(props.componentId)} />
      <CodeGate title="OPERATOR KODU" onEnter={enter} />
    </View>
  );
}

/** The list behind an operator's code, which goes along with everything that is opened from it. */
export const gated = ({ def, draw }: ListScreen): ListScreen => ({
  def,
  draw: props => <Gated {...props} List={draw} />,
});

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.TEXTLIGHT } });
