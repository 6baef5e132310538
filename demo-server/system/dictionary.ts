/** Texts that the client knows only by their code. */
export const dictionary: Record<string, string> = {
  sis00250: 'Yaptığınız değişiklikler kaydedilmedi. Çıkmak istiyor musunuz?',
  sis00264: 'Şifreniz değiştirildi.',
};
