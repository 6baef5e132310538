import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  // No camera in the browser of the tests: the screen says so.
  NuvCamera: { shows: 'Fotoğraf Çek' },
  NuvImagePreview: {
    props: { title: 'Tabela.png', file: { name: 'Tabela.png', type: 'image/png', content: '' } },
    shows: 'Tabela.png',
  },
  Sis5501Dosya: {
    props: {
      title: 'Fiyatlar.pdf',
      filename: 'Fiyatlar.pdf',
      data: `data:application/pdf;base64,${btoa('%PDF-1.4')}`,
    },
    shows: 'Fiyatlar.pdf',
  },
};
