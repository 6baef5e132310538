/*
 * Builds a dialog from a fixed list of features, one paragraph for each pair of name and text. The
 * names also serve as React keys, so no two entries may have the same one. The module is loaded by
 * `releases.ts` with a dynamic import when the notes are wanted, and gets the version from there
 * already shortened, such as 2.4 for 2.4.1. The notes are drawn as they stand in the list; only
 * part of the title goes through `translate`.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';

/** What is new: name of the feature, and what it does. */
const NOTES: [string, string][] = [
  [
    'Menü araması',
    'ekran adındaki kelimelerle ya da ekran koduyla bulur; büyük küçük harf ve ı/i fark etmez.',
  ],
  ['Favoriler', 'menüde yıldıza dokunarak eklenir, ilk bölümde durur.'],
  ['Firma-Dönem Değiştir', 'seçilen firma tümüyle yüklenmeden açık olan firma kapanmaz.'],
  ['Otomatik bağlantı', 'düşen oturum aynı kullanıcıyla yeniden açılır, yazdıklarınız ekranda kalır.'],
  ['Log Kayıtları', 'alttaki bilgi satırına dokununca oturumdaki bütün mesajları gösterir.'],
  ['Yarım kalan kayıtlar', 'uygulama kapansa da cihazda kalır ve yeniden açtığınızda önerilir.'],
  ['Yanıtsız kayıtlar', 'yeniden gönderilmeden önce sunucuda aranır, böylece iki kez kaydedilmez.'],
  ['Ortak kayıtlar', 'aynı kaydı başkası da değiştirdiyse hangisinin kalacağını siz seçersiniz.'],
  ['Tekrar Dene', 'yanıt gecikince görünür, ekranı kapatıp açmanız gerekmez.'],
  ['Kayıtlı filtreler', 'listelerde koşullarınızı adıyla saklar, bir dokunuşla geri getirir.'],
  ['Geniş arama', 'yazdığınız seçili alanlarda yoksa satırda görünen bütün alanlarda aranır.'],
  ['Satır tasarımı', 'her listenin satırlarını kendinize göre düzenlemenizi sağlar.'],
  ['Barkod okuma', 'kamerayla, el okuyucusuyla ya da elle yazarak aynı alandan yapılır.'],
  ['Fotoğraflar', 'kütüphaneden birden çok seçilir, basılı tutup dokunarak sıralanır.'],
  ['Tablet ve masaüstü', 'görünümünde alanlar yan yana durur, listeler tablo olur.'],
];

/** Shows in a dialog what is new in this version, and waits until the user closes it. */
export const showReleaseNotes = (version: string): Promise<unknown> => {
  // Needed twice: `openDialog` gets it as its first argument, and `DialogBox` draws it.
  const title = `${version} ${translate._('Sürümü Yenilikleri')}`;
  return openDialog(title, close => (
    <DialogBox title={title} buttons={[{ text: 'Kapat', onPress: () => close() }]}>
      <View style={styles.logo}>
        <Icon name="nuv-logo" size={64} />
      </View>
      {NOTES.map(([name, text]) => (
        <Text key={name} style={styles.note}>
          ● <Text style={styles.name}>{name}</Text>: {text}
        </Text>
      ))}
    </DialogBox>
  ));
};

/**
 * `name` only adds the weight: its text is nested in one with the style `note` and inherits size
 * and colour from there.
 */
const styles = StyleSheet.create({
  logo: { alignItems: 'center', paddingBottom: 12 },
  note: { fontSize: fonts.FONTSIZETEXT, lineHeight: 23, color: colors.TEXTMODAL, paddingBottom: 12 },
  name: { fontWeight: 'bold' },
});
