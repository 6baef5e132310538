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

/**
 * The operator who has given his code on this device. The list gets these as properties and hands them to what it
 * opens.
 */
export interface CurrentOperator {
  operatorKodu: string;
  operatorAdi: string;
  /** Asks for another operator's code, in place of the list. */
  changeOperator: () => void;
}

/**
 * Fetches the operator with exactly this code. Returns '' after telling the user why: there is none, he is passive, or
 * the server didn't answer.
 */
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

/** Asks for an operator's code, and shows the list once it was right. */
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

  /**
   * Shows the list for the operator with this code, and notes on the device that he has come. If there is none, returns
   * the code, so that it stays in the field.
   */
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
 * Returns the list screen with a page before it that asks for an operator's code, each time the list is opened: the
 * device is shared.
 */
export const withOperatorCode = (screen: ListScreen): ListScreen => ({
  ...screen,
  draw: props => <ListAfterOperatorCode {...props} List={screen.draw} />,
});

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.TEXTLIGHT } });
