/*
 * Maps each screen's name to a function that imports its module only when called, so listing a
 * screen here loads none of its code. The two showcase pages are listed only if
 * `EXPO_PUBLIC_TEST_TOOLS` is set to a non-empty text.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  NuvCamera: () => import('./photos/NuvCamera').then(m => m.NuvCamera),
  NuvImagePreview: () => import('./photos/NuvImagePreview').then(m => m.NuvImagePreview),
  NuvMap: () => import('./map/NuvMap').then(m => m.NuvMap),
  NuvSpinnerWithoutModal: () => import('./page/NuvSpinner').then(m => m.NuvSpinnerWithoutModal),
  Sis5501Dosya: () => import('./files/PdfAttachment').then(m => m.PdfAttachment),
  ...(process.env.EXPO_PUBLIC_TEST_TOOLS
    ? {
        NuvDynamicPage: () => import('./showcase/NuvDynamicPage').then(m => m.NuvDynamicPage),
        NuvKit: () => import('./showcase/ControlShowcase').then(m => m.ControlShowcase),
      }
    : {}),
};
