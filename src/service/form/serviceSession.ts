import type { EditedServiceForm, ServiceFormLine } from '@/core/records/service';
import type { EditingSession } from '@/framework/session/editingSession';
import type { SessionProtocol } from '@/framework/session/sessionProtocol';

/** The editing session of a service form. Its lines are the material used and the work charged. */
export type ServiceSession = EditingSession<EditedServiceForm, ServiceFormLine>;

/** How the server names the methods and fields with which a service form is edited. */
export const serviceSession: SessionProtocol = {
  sessionKeyField: 'shy_key',
  openKeyField: 'shy_key',
  linesField: 'm_malzemehizmet',
  saveAction: 'shy_save',
  discardAction: 'shy_forget',
  openMethod: 'shy_getir',
  endMethod: 'shy_islem',
  changeHeaderMethod: 'shy_degistir',
  lineActionMethod: 'shy_malzemehizmet_islem',
  changeLineMethod: 'shy_malzemehizmet_degistir',
  changeLineDetailMethod: 'shy_malzemehizmet_detay_islem',
  addLinesMethod: 'shy_malzemehizmet_ekle',
  scanMethod: 'shy_barkod_islem',
  methodsWithCompany: ['shy_getir', 'shy_degistir'],
  methodsWithTextKey: ['shy_degistir'],
  lineIdentityFields: ['_key_kalemturu'],
  bulkCodeType: 'multi_barcode',
  addLinesAnswersNothing: true,
};

/**
 * Whether codes were scanned, or products and services added from a list, since the form was opened; also true if the
 * user has deleted them again.
 */
export const hasAddedMaterial = ({ editLog }: Pick<ServiceSession, 'editLog'>): boolean =>
  editLog.steps.some(({ method }) =>
    [serviceSession.scanMethod, serviceSession.addLinesMethod].includes(method),
  );
