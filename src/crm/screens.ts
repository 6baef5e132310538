/*
 * Maps screen codes to loaders, so whoever opens a screen needs its code and not its module. Each
 * loader is a function around import(), which means a module is fetched when one of its screens is
 * asked for and not at start. Codes can share a module, as Miy1100 and Miy1101 do.
 */
import { userRecord } from '@/core/backgroundData';
import type { ScreenTable } from '@/core/screenRegistry';
import { withRequiredData } from '@/ui/page/withRequiredData';

export const screens: ScreenTable = {
  Crm1120: () => import('./typeLists').then(m => m.CustomerSourceList),
  Gts1001Belgeler: () => import('./tasks/taskForm').then(m => m.TaskDocumentLineForm),
  Gts1001Notlar: () => import('./tasks/taskForm').then(m => m.TaskNoteLineForm),
  Gts1900: () => import('./typeLists').then(m => m.TaskTypeList),
  Gts2000: () => import('./notes/meetingNoteList').then(m => m.MeetingNoteList),
  Gts2000Functional: () => import('./notes/meetingNoteList').then(m => m.MeetingNoteList.functional),
  Gts2100: () => import('./notes/meetingCategoryList').then(m => m.MeetingCategoryList),
  Miy1100: () => import('./prospects/opportunities').then(m => m.OpportunityList),
  Miy1101: () => import('./prospects/opportunities').then(m => m.OpportunityForm),
  Miy1200: () => import('./typeLists').then(m => m.OpportunityTypeList),
  ...withRequiredData(userRecord, {
    // The loaders in this group go through withRequiredData, which ties them to userRecord; those
    // above stand in the table as they are.
    Gts1000: () => import('./tasks/taskList').then(m => m.TaskList),
    Gts1001: () => import('./tasks/taskForm').then(m => m.TaskForm),
    Gts1030: () => import('./tasks/taskSteps').then(m => m.TaskStepList),
    Gts1031: () => import('./tasks/taskSteps').then(m => m.TaskStepForm),
    Gts2001: () => import('./notes/meetingNoteForm').then(m => m.MeetingNoteForm),
    Miy1000: () => import('./prospects/prospectList').then(m => m.ProspectList),
  }),
};
