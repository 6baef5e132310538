import { type ComponentType, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import type { OperatorRow } from '@/core/records/production';
import type { ListScreen } from '@/framework/list/defineList';
import { fetchRows } from '@/framework/list/listService';
import { arrivals } from '@/production/movements/operatorArrivals';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { StaffCodePage } from '@/ui/page/StaffCodePage';

/** Who works at this device now, as the list and all that is opened from it know him. */
export interface CurrentOperator {
  operatorKodu: string;
  operatorAdi: string;
  /** Back to the gate, for somebody else. */
  changeOperator: () => void;
}

/** The operator with this code; '' where the user has been told why there is none. */
async function fetchActiveOperator(code: string): Promise<OperatorRow | ''> {
  const filters = [{ field: 'operatorkodu', operator: '=', value: code }];
  const rows = await fetchRows<OperatorRow>('ure_operator_listele', {
    filters,
    sorts: [],
    params: {},
    limit: 25,
    offset: 0,
  });
  const operator = rows?.findLast(row => String(row.operatorkodu) === code);
  if (operator && operator.durum !== 'P') return operator;
  const refusal = operator
    ? 'Girilen operatör kodu pasif tekrar kontrol ediniz!'
    : 'Operatör kodu bilgisi yanlış!';
  if (rows) infoPanel.updatePanel(refusal, 'Warning');
  return '';
}

function ListAfterOperatorCode({ List, ...props }: { List: ComponentType<any>; componentId: string }) {
  const [operator, setOperator] = useState<OperatorRow>();
  if (operator) {
    const currentOperator: CurrentOperator = {
      operatorKodu: String(operator.operatorkodu),
      operatorAdi: operator.adi ?? '',
      changeOperator: () => setOperator(undefined),
    };
    return <List {...props} {...currentOperator} />;
  }

  async function enterCode(code: string) {
    const found = await fetchActiveOperator(code);
    if (!found) return code;
    await arrivals.add(code);
    setOperator(found);
    return undefined;
  }
  return (
    <View style={styles.screen}>
      <NuvNavbar title="İş Emirleri Listesi" onBack={() => navigation.pop(props.componentId)} />
      <StaffCodePage title="OPERATÖR KODU" onEnter={enterCode} />
    </View>
  );
}

/**
 * The list behind an operator's code, which goes along with everything that is opened from it. The next list asks again:
 * the device goes from hand to hand.
 */
export const withOperatorCode = (screen: ListScreen): ListScreen => ({
  ...screen,
  draw: props => <ListAfterOperatorCode {...props} List={screen.draw} />,
});

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.TEXTLIGHT } });
