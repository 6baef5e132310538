import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Crm1120: () => import('./definitions').then(m => m.CustomerSourceList),
  Gts1001Belgeler: () => import('./tasks/Gts1001').then(m => m.TaskDocumentLineForm),
  Gts1001Notlar: () => import('./tasks/Gts1001').then(m => m.TaskNoteLineForm),
  Gts1900: () => import('./definitions').then(m => m.TaskTypeList),
  Gts2000: () => import('./notes/Gts2000').then(m => m.MeetingNoteList),
  Gts2000Functional: () => import('./notes/Gts2000').then(m => m.MeetingNoteList.functional),
  Gts2100: () => import('./notes/Gts2100').then(m => m.MeetingCategoryList),
  Miy1100: () => import('./prospects/opportunities').then(m => m.OpportunityList),
  Miy1101: () => import('./prospects/opportunities').then(m => m.OpportunityForm),
  Miy1200: () => import('./definitions').then(m => m.OpportunityTypeList),
  ...withRequiredData(userRecord, {
    Gts1000: () => import('./tasks/Gts1000').then(m => m.TaskList),
    Gts1001: () => import('./tasks/Gts1001').then(m => m.TaskForm),
    Gts1030: () => import('./tasks/movements').then(m => m.TaskStepList),
    Gts1031: () => import('./tasks/movements').then(m => m.TaskStepForm),
    Gts2001: () => import('./notes/Gts2001').then(m => m.MeetingNoteForm),
    Miy1000: () => import('./prospects/Miy1000').then(m => m.ProspectList),
  }),
};
