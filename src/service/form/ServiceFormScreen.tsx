/*
 * Shows a service form from opening to leaving, driven by one `OpenServiceForm` that is kept as
 * the screen's model. Its `stage` decides what stands below the navbar: a loading page, a failure
 * whose retry calls `load` again, or the form's pages. Saving, leaving and the change of day are
 * passed on to the same model, so the component keeps no form state of its own.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useScreenModel } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { useObservable } from '@/core/observable';
import { FormPages, LoadingPage } from '@/framework/form/FormScreen';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import { SessionOverdue } from '@/framework/session/SessionOverdue';
import { LoadFailure } from '@/shell/ScreenState';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { MaterialTab } from './MaterialTab';
import { OpenServiceForm } from './openServiceForm';

/** Technicians write down here what is wrong with a customer's device and what was done, and have it signed. */
export function ServiceFormScreen(props: FormOpenProps & { componentId: string }) {
  // The tab gets `opened`, which is handed to the callback, because `service` has no value yet
  // while the model is being constructed. Loading isn't awaited here; the screen follows it
  // through `stage`.
  const service = useScreenModel(
    props.componentId,
    () => new OpenServiceForm(props, opened => ({ m_malzemehizmet: () => <MaterialTab service={opened} /> })),
    opened => void opened.load(),
  );
  // The inner arrow is the effect's cleanup, so `onScreenRemoved` runs when the screen goes away,
  // not when it appears.
  useEffect(() => () => service.onScreenRemoved(), [service]);
  useOnNewDay(() => void service.onNewDay());
  const stage = useObservable(service.stage);
  const unconfirmedSave = useObservable(service.unconfirmedSave);
  const isReady = stage.at === 'ready';
  useEffect(() => {
    // Otherwise lines couldn't be opened offline in a browser before their screen was loaded once.
    if (isReady) import('./MaterialLineScreen').catch(() => {});
  }, [isReady]);
  const leave = useLeaveScreen(() => service.leave());
  return (
    <View style={styles.screen}>
      <NuvNavbar title={service.title} onBack={leave} />
      {stage.at === 'loading' ? <LoadingPage title={service.title} /> : null}
      {stage.at === 'failed' ? (
        <LoadFailure text={stage.reasons} onRetry={() => void service.load()} />
      ) : null}
      {stage.at === 'ready' ? (
        <FormPages
          open={service}
          form={stage.form}
          isNew={service.isNew}
          barcodePage={!service.isReadOnly && !stage.form.linesLocked && 'm_malzemehizmet'}
          overdueNotice={<SessionOverdue session={service.session} />}
          onOpenList={unconfirmedSave ? () => service.openList() : undefined}
          hasUnsavedChanges={() => service.hasUnsavedChanges}
          saveText="Kaydet"
          onSave={() => void service.save()}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
