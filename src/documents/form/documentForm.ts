import type { AnyDocumentHeader } from '@/core/records/documents';
import { nextTimestamp } from '@/core/timestamp';
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import { valueName } from '@/framework/form/template';
import type { FieldStates, Form, FormBase, Values } from '@/framework/form/types';
import { CHANGE_DATE_RIGHT } from '@/framework/form/vouchers';
import { callInLiveSession } from '@/framework/session/editContext';
import { ServerFields } from '@/framework/session/serverFields';
import { headerValue } from '../documentSession';
import { hasRef, isNewOrCopy, sameRef, warehouseField } from '../documentSetup';
import { offerWithholding, subtotal } from '../lines/lineChanges';
import {
  headerFieldStates,
  lockAllExcept,
  MAILBOX_FIELDS,
  mergeFieldStates,
  warehouseFieldStates,
} from './fieldStates';
import { changeHeaderField } from './headerChanges';
import type { OpenDocument } from './openDocument';
import { showPlanPrices } from './planPrices';

/** The page that shows the document's totals. */
export const TOTALS_PAGE = 'Alt Toplamlar';

/**
 * The form of an open document. It shows the header as the editing session has it, and sends each value that the user
 * changes at once.
 */
export class DocumentForm {
  readonly model: FormModel;
  private readonly serverFields: ServerFields;
  /** Whether the totals on the screen are current. */
  private areTotalsShown = false;
  /** Whether the server has proposed the usual withholding, which happens once. */
  wasWithholdingOffered = false;

  /** Names of all header fields. */
  private readonly fields: string[];
  /** Names of the fields that hold a number of the document, such as "FT000012". */
  private readonly numberFields: string[];
  /** Names of the read-only fields on the page with the totals. */
  private readonly totalFields: string[];

  /** Creates the form from the document's pages and the header in its session. The caller shows `model`. */
  constructor(private readonly document: OpenDocument) {
    const { pages, setup, session, app } = document;
    const headerFields = pages.filter(page => !page.tagname).flatMap(page => page.alanlar);
    this.fields = headerFields.map(field => valueName(field.fieldname));
    this.numberFields = pages
      .flatMap(page => page.alanlar)
      .filter(field => field.widgettype === 'keyedit')
      .map(field => valueName(field.fieldname));
    this.totalFields = pages
      .filter(page => page.pagename === TOTALS_PAGE)
      .flatMap(page => page.alanlar.flatMap(field => (field.readonly ? valueName(field.fieldname) : [])));
    this.serverFields = new ServerFields(() => document.form, this.shownValues, document.changeQueue.enqueue);
    this.model = new FormModel(
      this.createDefinition(),
      {
        // A new document is opened like a stored one, as the session has its values already. `isCopy` makes the form
        // fetch the next free numbers.
        mode: document.isReadOnly ? 'View' : 'Modify',
        isCopy: isNewOrCopy(setup),
        record: { ...session.document, ...this.shownValues(), m_kalemler: [], m_altlar: [] },
        row: setup.openedRow,
        screenParams: setup.screenParams,
        linesLocked: setup.linesLocked,
        pages,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
  }

  /** Shows the header as the session has it now. Doesn't ask the server. */
  refresh = (): void => this.serverFields.refresh();

  /** Shows the totals when they have become current, and empties them when they no longer are. */
  refreshTotals(): void {
    if (this.document.session.areTotalsCurrent !== this.areTotalsShown) this.refresh();
  }

  /**
   * Returns the session's header values as the form shows them, without lines; null for those that it doesn't have.
   * Totals are null, too, as long as they aren't current: the user may read them out to a customer.
   */
  private shownValues = (): Values => {
    const { session } = this.document;
    const header: Partial<AnyDocumentHeader> & Values = session.document ?? {};
    this.areTotalsShown = session.areTotalsCurrent;
    // The last mailbox in the list is the selected one.
    const shownValue = (name: string) =>
      MAILBOX_FIELDS.some(field => field === name) && Array.isArray(header[name])
        ? header[name].at(-1)
        : header[name];
    return {
      ...Object.fromEntries(this.fields.map(name => [name, shownValue(name) ?? null])),
      aratoplam: subtotal(header),
      ...(!session.areTotalsCurrent && Object.fromEntries(this.totalFields.map(name => [name, null]))),
    };
  };

  /**
   * Returns which header fields are shown, locked or required, and what can be chosen in them. Goes by what the user
   * has just chosen, even if the server hasn't confirmed it. Locks all fields if only the lines' prices may be
   * corrected.
   */
  private fieldStates(form: Form, warehouseStates: (header: Values) => FieldStates): FieldStates {
    const { setup, session, settings, pages } = this.document;
    const header = session.document ?? {};
    const states = mergeFieldStates(
      headerFieldStates(setup, this.serverFields.withPendingChoices(header, form), settings),
      warehouseStates({ ...header, ...form.values }),
    );
    // A number that the user has typed stays when he chooses another branch after it.
    for (const { fields, quiet } of session.editLogWithUnanswered.steps) {
      const state = this.numberFields.includes(fields.veri_key) && states[fields.veri_key];
      if (state && !quiet) state.numberSeries = { ...state.numberSeries, widgetUpdate: false };
    }
    return setup.changesOnlyPrices ? mergeFieldStates(states, lockAllExcept(pages, [])) : states;
  }

  /**
   * Returns the form's definition. By its rules the totals are read from the server whenever the user opens their page,
   * and withholding is offered on its page.
   */
  private createDefinition(): FormBase {
    const { document, serverFields } = this;
    const { session, context, app } = document;
    const warehouseStates = warehouseFieldStates(document.setup, document.pages);
    return {
      code: 'Scf2201',
      leadingFields: ['_key_scf_carikart', 'net'],
      changeDateRight: CHANGE_DATE_RIGHT,
      fieldStates: form => this.fieldStates(form, warehouseStates),
      rules: [
        ...serverFields.rules,
        {
          on: this.fields,
          run: async (_form, _app, { field, value, row }) => {
            let before = session.document;
            const isLatest = await serverFields.sendChange(field, async isOvertaken => {
              before = session.document;
              await changeHeaderField(context, field, value, { linkedRow: row, isOvertaken });
              if (await isOvertaken()) return false;
              if (field === '_key_sis_sube_dest') await this.selectOnlyTargetWarehouse(warehouseStates);
              return true;
            });
            if (isLatest) await showPlanPrices(context, before);
            const isAccepted = hasRef(value) && sameRef(headerValue(session, field), value);
            if (isLatest && field === '_key_scf_carikart' && isAccepted)
              await document.returns.offerSelection();
          },
        },
        {
          // Sends a number that the field itself has fetched.
          on: this.numberFields,
          alsoRunsFor: 'form',
          async run(_form, _app, { field, value, by }) {
            if (by !== 'form' || !value || headerValue(session, field) === value) return;
            const send = () =>
              callInLiveSession(context, () => session.changeHeader(field, value, {}, { isAutomatic: true }));
            // The user didn't type the number, so he wouldn't think of entering it again: try twice.
            await serverFields.sendChange(field, async () => (await send()).state === 'unknown' && send());
          },
        },
        {
          on: `tab:${TOTALS_PAGE}`,
          run: async () => {
            if (!session.state.saved) await this.model.trackCall(session.rereadRecord());
            if (!session.areTotalsCurrent) app.showMessage('Toplamlar okunamadı.', 'Warning');
            this.refresh();
          },
        },
        { on: 'tab:Stopaj', run: () => this.offerWithholding() },
      ],
      components: document.createTabs(document),
    };
  }

  /**
   * Sends the target warehouse of a transfer if its branch offers only one. Leaves it as it is if that is where the goods
   * are.
   */
  private async selectOnlyTargetWarehouse(warehouseStates: (header: Values) => FieldStates): Promise<void> {
    const { session, setup, context } = this.document;
    const header: Values = session.document ?? {};
    const [only, ...others] = warehouseStates(header)._key_sis_depo_dest?.choices ?? [];
    if (!hasRef(header._key_sis_sube_dest) || !only || others.length) return;
    const [warehouse] = only;
    if (![header[warehouseField(setup)], header._key_sis_depo_dest].some(one => sameRef(one, warehouse)))
      await changeHeaderField(context, '_key_sis_depo_dest', warehouse);
  }

  /**
   * Asks the user whether to apply the usual withholding of income tax: once for an open document, also after a no. If
   * there was nothing to ask, the next call tries again. Does nothing for a read-only document.
   */
  async offerWithholding(): Promise<void> {
    const { document, serverFields } = this;
    if (document.isReadOnly || this.wasWithholdingOffered) return;
    this.wasWithholdingOffered = await offerWithholding(document.context, send =>
      serverFields.sendChange('stopajyuzde', send, nextTimestamp()),
    );
    this.refresh();
  }
}
