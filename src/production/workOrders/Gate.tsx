import { type ComponentType, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import type { ListScreen } from '@/framework/list/define';
import { readRows } from '@/framework/list/service';
import { CodeGate } from '@/ui/page/CodeGate';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

/** Why this operator can't work, or nothing; "" where the user has been told already. */
async function refusalOf(code: string): Promise<string | undefined> {
  const wanted = [{ field: 'operatorkodu', operator: '=', value: code }];
  const rows = await readRows('ure_operator_listele', {
    filters: wanted,
    sorts: [],
    params: {},
    limit: 25,
    offset: 0,
  });
  if (!rows) return '';
  const operator = rows.findLast(row => String(row.operatorkodu) === code);
  if (!operator) return 'Operatör kodu bilgisi yanlış!';
  return operator.durum === 'P' ? 'Girilen operatör kodu pasif tekrar kontrol ediniz!' : undefined;
}

function Gated({ List, ...props }: { List: ComponentType<any>; componentId: string }) {
  const [operatorKodu, setOperator] = useState('');
  if (operatorKodu) return <List {...props} operatorKodu={operatorKodu} />;

  async function enter(code: string) {
    const refusal = await refusalOf(code);
    if (refusal === undefined) return void setOperator(code);
    if (refusal) infoPanel.updatePanel(refusal, 'Warning');
    return code;
  }
  return (
    <View style={styles.screen}>
      <NuvNavbar title="İş Emirleri Listesi" onBack={() => navigation.pop(props.componentId)} />
      <CodeGate title="OPERATOR KODU" onEnter={enter} />
    </View>
  );
}

/**
 * The list behind an operator's code, which goes along with everything that is opened from it. The next list asks again:
 * the device goes from hand to hand.
 */
export const gated = (screen: ListScreen): ListScreen => ({
  ...screen,
  draw: props => <Gated {...props} List={screen.draw} />,
});

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.TEXTLIGHT } });
