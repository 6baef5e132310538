/*
 * Shows one document as form pages below a navigation bar and hands what the user does to an
 * OpenDocument. That model is made through useScreenModel, which also gets the callback that
 * starts loading. The model's stage then decides on the body: a loading page, a failure with a
 * retry, or the form. The lines and footers tabs draw from the same model and session, so a change
 * made in one place shows in the others.
 */
import { useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { isServiceOnly } from '@/core/documentKinds';
import { useLeaveWarning, useScreenModel } from '@/core/navigation';
import { useOnNewDay } from '@/core/newDay';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { askForReturnedDetails } from '@/documents/returns/ReturnedDetailsDialog';
import { FormPages, LoadingPage } from '@/framework/form/FormScreen';
import { pickMenuEntry } from '@/framework/list/pickMenuEntry';
import { SessionOverdue } from '@/framework/session/SessionOverdue';
import { useSession } from '@/framework/session/useSession';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveScreen } from '@/ui/dialogs/leaveScreen';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { openProductInfo } from '../lines/ProductInfoDialog';
import { runDocumentAction } from './documentActions';
import { FootersTab } from './FootersTab';
import { LinesTab } from './LinesTab';
import { type DocumentProps, OpenDocument } from './openDocument';
import { documentActions } from './transfers';

/**
 * Users enter, change and view offers, orders, dispatch notes, invoices, material slips, requests and delivery slips.
 */
export function DocumentScreen(props: DocumentProps) {
  const make = () => {
    // The tabs come as a function of the model, because they need the very document that is still
    // being constructed here.
    const opened = new OpenDocument(props, open => ({
      m_kalemler: () => <LinesTab document={open} />,
      m_altlar: () => <FootersTab document={open} />,
    }));
    // The model calls this hook and the next one to open dialogs. Both are set before the model is
    // returned, so they are in place when loading starts.
    opened.returns.askForDetails = (...line) => askForReturnedDetails(opened.scanQueue.codes, ...line);
    opened.showProductInfo = id => openProductInfo(opened, id);
    return opened;
  };
  const document = useScreenModel(props.componentId, make, opened => void opened.load());
  // The effect itself does nothing; it returns the clean-up, which runs when the screen is removed
  // or gets another model.
  useEffect(() => () => document.onScreenRemoved(), [document]);
  const stage = useObservable(document.stage);
  const sent = useObservable(document.unconfirmedSave);
  // A plain boolean as the dependency lets the effect below run on the change to ready, not for
  // each new stage object.
  const isReady = stage.at === 'ready';
  useEffect(() => {
    // Browsers load the line editor in advance, while there is a connection.
    if (isReady) import('../lines/DocumentLineScreen').catch(() => {});
  }, [isReady]);
  useOnNewDay(() => void document.onNewDay());
  const leave = useLeaveScreen(() => document.leave());
  useLeaveWarning(document.findLeaveWarning);

  // The page for barcodes is 'm_kalemler', or false if the lines are locked or the document takes
  // services only. The way to the list is offered only after a save that is unconfirmed, and if
  // there is a list screen.
  return (
    <View style={styles.screen}>
      <NuvNavbar title={document.title} onBack={leave}>
        {isReady ? <PendingIndicator document={document} /> : null}
        {isReady && !document.isReadOnly ? <ActionsButton document={document} /> : null}
      </NuvNavbar>
      {stage.at === 'loading' ? <LoadingPage title={document.title} /> : null}
      {stage.at === 'failed' ? (
        <LoadFailure text={stage.reasons} onRetry={() => void document.load()} />
      ) : null}
      {stage.at === 'ready' ? (
        <FormPages
          open={document}
          form={stage.form}
          isNew={document.setup.mode === 'New'}
          barcodePage={
            !document.linesLocked && !isServiceOnly(document.setup.type, document.setup.turu) && 'm_kalemler'
          }
          overdueNotice={<SessionOverdue session={document.session} />}
          onOpenList={sent && document.listScreen ? () => document.openList() : undefined}
          hasUnsavedChanges={() => document.hasUnsavedChanges}
          saveText="Kaydet"
          onSave={() => void document.save()}
        />
      ) : null}
    </View>
  );
}

/** Shows that the server is working. The user can go on meanwhile. */
function PendingIndicator({ document }: { document: OpenDocument }) {
  const { pendingCalls } = useSession(document.session);
  return pendingCalls ? (
    <ActivityIndicator
      color={colors.TEXTLIGHT}
      accessibilityLabel={translate._('Yükleniyor')}
      style={styles.busy}
    />
  ) : null;
}

/** Opens the document's menu. Not shown if the menu is empty. */
function ActionsButton({ document }: { document: OpenDocument }) {
  const items = documentActions(document.setup);
  if (!items.length) return null;
  const choose = async () => {
    // A menu that is closed without a choice gives nothing, and no action runs.
    const item = await pickMenuEntry('İşlemler', items);
    if (item) await runDocumentAction(document, item.key);
  };
  return <NuvButton label={translate._('İşlemler')} icon="ellipsis-vertical" onPress={() => void choose()} />;
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  busy: { marginRight: 8 },
});
