import { StyleSheet, View } from 'react-native';
import { useObservable } from '@/core/observable';
import { InputForScreenBelow } from '@/framework/barcode/HiddenCodeEntry';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { FormMenuButton, FormOverdueNotice, FormPages } from './FormScreen';
import type { FormModel } from './formModel';
import type { OpenPage } from './formSteps';

/** An opened line, edited on the device or in an editing session. */
interface OpenLinePage extends OpenPage {
  form: FormModel;
  isNew?: boolean;
  /** Leaving now would lose what the user has done. */
  hasUnsavedChanges: boolean;
  saveAndClose(): unknown;
  leave(): unknown;
}

/** Shows the form of one line, with "Kaydet" and a question before unsaved changes are lost. */
export function LineScreen({ open, title }: { open: OpenLinePage; title: string }) {
  const leave = useLeaveScreen(() => open.leave());
  const isSaving = useObservable(open.saving);
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave}>
        <FormMenuButton form={open.form} />
      </NuvNavbar>
      {isSaving ? <InputForScreenBelow /> : null}
      <FormPages
        open={open}
        form={open.form}
        isNew={open.isNew}
        overdueNotice={open.cancellableCalls && <FormOverdueNotice waits={open.cancellableCalls} />}
        hasUnsavedChanges={() => open.hasUnsavedChanges}
        saveText="Kaydet"
        onSave={() => void open.saveAndClose()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
