/** English translations of the most important texts, as "Turkish=English". Other texts stay Turkish. */
const pairs = `
Ana Menü=Main Menu|Ana Menüye Dön=Back to Main Menu|Favoriler=Favourites|Favori=Favourite|Takvim=Calendar|Sohbet=Chat|Ayarlar=Settings
Bir ekranı buraya eklemek için yıldızına dokunun.=Tap a screen’s star to add it here.|Bu adda bir ekran yok.=No screen has this name.
Log Kayıtları=Log|Çıkış=Log Out|Şifre Değiştir=Change Password|Firma-Dönem Değiştir=Change Company or Period|Dönemi Değiştir=Change Period|%s dönemi bitti. %s dönemine geçilsin mi?=%s is over. Go on in %s?|Liste Görünümü=List View
Favoriler Menüsü Açık Gelsin=Open Favourites First|Detay Ekran Görünümü (Dikey)=Labels Above Fields|NUV Mobile’a hoş geldiniz=Welcome to NUV Mobile
kullanıcısı sisteme bağlandı.=has logged in.|Programdan çıkmak istiyor musunuz?=Do you want to log out?|arama yap=search|Arama Yap=Search
Cari Hesaplar=Accounts|Belgeler=Documents|Stok=Stock|Depo=Warehouse|Kasa=Cash|Satış=Sales|Banka=Bank|Muhasebe=Accounting|Personel=Personnel
Otel=Hotel|Restoran=Restaurant|Üretim=Production|Projeler=Projects|Servis=Service|Müşteri İlişkileri=Customer Relations|E-Belgeler=E-Documents
Raporlar=Reports|Sistem=System|Bayi=Dealer|Cari Kartlar=Accounts|Cari Hesap Fişleri=Account Slips|Grup Şirketleri=Groups of Companies
Günlük Rota=Today’s Route|Rota Ziyaretleri=Route Visits|Bölgeler=Regions|Faturalar=Invoices|Siparişler=Orders|İrsaliyeler=Dispatch Notes
Teklifler=Offers|Talepler=Requests|Teslimat Fişleri=Delivery Slips|Belge Satırları=Document Lines|Stok Kartları=Goods|Fiyat Gör=Check Price
Malzeme Fişleri=Material Slips|Üretim Fişleri=Production Slips|Seriler=Serial Numbers|Lotlar=Lots|Stok Tanımları=Stock Definitions
Depo Sayımları=Stock Counts|Raf Yeri Fişleri=Shelf Slips|Raf Yerleri=Shelves|Etiket Basımı=Print Labels|Etiket Tasarımları=Label Designs
Kasa Fişleri=Cash Slips|Kasa Kartları=Cash Boxes|Toplu Kasa Fişleri=Batches of Cash Slips|Döviz İşlemleri=Currency Exchange|Taksitler=Instalments
Toplu Taksit Fişleri=Instalment Slips|Ödeme Planları=Payment Plans|Banka Ödeme Planları=Bank Payment Plans|Hizmetler=Services|Kampanyalar=Campaigns
Malzeme Bağlantıları=Goods Agreements|Fiyat Grupları=Price Groups|İndirim Kartları=Discounts|Masraf Kartları=Expenses|Satış Elemanları=Sales People
Banka Hesapları=Bank Accounts|Banka Fişleri=Bank Slips|Banka Fişi Satırları=Bank Slip Lines|Çek ve Senetler=Cheques and Notes|E-Banka=E-Bank
Çek-Senet Bordroları=Cheque Batches|Hesap Planı=Chart of Accounts|Muhasebe Fişleri=Vouchers|Masraf Merkezleri=Cost Centres|Mali Tablolar=Financial Tables
Beyannameler=Declarations|Personel Kartları=People|Puantajlar=Timesheets|İzinler=Leaves|İzin Çizelgesi=Leave Table|Kıdem-İhbar=Severance
Ek Ödeme ve Kesintiler=Payments and Deductions|İzleme Kayıtları=Tracking|İcra ve Nafaka=Garnishment|Personel Yakınları=Relatives
Personel Tanımları=Personnel Definitions|Rezervasyon Listesi=Reservations|Konaklama Listesi=Stays|Bekleme Listesi=Waiting List
Görsel Oda Listesi=Room Board|Folyo İşlemleri=Folio|Depozito Fişleri=Deposits|Sanal Oda Fişleri=Virtual Rooms|Misafir Kartları=Guests
Misafir Yorumları=Guest Comments|Misafir Notları=Guest Notes|Grup Kartları=Groups|Doluluk Grafikleri=Occupancy|Kat Hizmetleri=Housekeeping
Otel Tanımları=Hotel Definitions|Masalar=Tables|Kurye İşlem=Couriers|Restoran Siparişleri=Restaurant Orders|Salonlar=Halls
Garson ve Kuryeler=Waiters and Couriers|Menü Başlıkları=Menu Headings|Ödenmez Kartları=House Accounts|Üretim Emirleri=Production Orders
İş Emirleri=Work Orders|Operatör Hareketleri=Operator Movements|Üretim Reçeteleri=Recipes|Operatörler=Operators|İş İstasyonları=Work Stations
Proje Kartları=Projects|Proje Fişleri=Project Slips|Dağıtım Şablonları=Distribution Templates|Servis Formları=Service Forms
Servis Form Tipleri=Service Form Types|Sorun-Çözüm Türleri=Problems and Solutions|Görevler=Tasks|Görüşme Notları=Meeting Notes
Potansiyel Müşteriler=Prospects|Fırsatlar=Opportunities|Görev Tipleri=Task Types|Görüşme Kategorileri=Meeting Categories|Fırsat Tipleri=Opportunity Types
Müşteri Kaynakları=Customer Sources|Sohbetler=Chats|Rehber=Directory|Dosyalar=Files|Kargo Gönderileri=Parcels|Kargo Firmaları=Carriers
Sistem Tanımları=System Definitions|Cari Hesap Ekstresi=Account Statement|Malzeme Ekstresi=Goods Statement
Cari Kart Listesi=Accounts|Fatura Listesi=Invoices|Sipariş Listesi=Orders|Kasa Fişleri Listesi=Cash Slips|Stok-Malzeme Listesi=Goods
Kasa Kart Listesi=Cash Boxes|Banka Hesapları Listesi=Bank Accounts|Banka Fişleri Listesi=Bank Slips|Personel Listesi=People|Görev Listesi=Tasks
Servis Formu Listesi=Service Forms|Depo Sayım Listesi=Stock Counts|Muhasebe Fişleri Listesi=Vouchers|Proje Listesi=Projects|İrsaliye Listesi=Dispatch Notes
Cari Hesap Hareketleri=Account Movements|Cari Hesap Durumu=Account Status|Cari Kart Bilgileri=Account|Stok Kart Bilgileri=Goods|Kasa Fişi=Cash Slip
Ara=Search|Geri=Back|Sıralama=Sort|Filtreler=Filters|Diğer=Other|Ekle=Add|Yeni=New|Kaydet=Save|Kapat=Close|Yeni Ekle=Add New
Düzenle=Edit|İncele=View|Görüntüle=View|Kopyala=Copy|İşlemler=Actions|Uygula=Apply|Temizle=Clear|Numara Al=Next Number|Barkod Oku=Scan|Yazdır=Print
Önizle=Preview|İndir=Download|E-Posta=E-Mail|Evet=Yes|Hayır=No|Bugün=Today|Yüklendi=That is all|Yükleniyor...=Loading...|Kaydediliyor=Saving
Diğer işlemler için satıra basılı tutun.=Press and hold a row for more.|Liste Tasarımı=Row Design|Ek Dosyalar=Files|Haritada Göster=Show on Map
Kayıt bulunamadı.=Nothing found.|Kayıt eklendi.=Added.|Kayıt güncellendi.=Saved.|Kayıt silindi.=Deleted.|Kaydedildi=Saved|silindi=deleted|bulunamadı.=was not found.|Aranan alanlar=Searched in|Yalnız şunlarda arandı=Searched only in|Hepsinde ara=Search All|Diğer alanlarda da ara=Search Other Fields Too
Kaydetme işlemini onaylıyor musunuz?=Do you want to save?|Cari hesap seçilmedi=No account chosen|%s kalem daha=%s more lines|Dönem=Period|Silmek istediğinize emin misiniz?=Do you really want to delete it?
Bu alanı doldurun.=Fill this in.|alanlarını doldurunuz!=must be filled in!|Değişiklik Kaydedilmedi=Not Saved|Rapor ekranına gidilsin mi?=Open the report?
sis00250=Your changes were not saved. Do you want to leave?|Bu ekran mobil uygulamada henüz yok.=This screen isn’t in the app yet.
Genel=General|Genel Bilgiler=General|Diğer Bilgiler=Other|Kalemler=Lines|İndirim ve Masraflar=Discounts and Expenses|Alt Toplamlar=Totals
Adresler=Addresses|Yetkililer=Contacts|Hareketler=Movements|Fatura=Invoice|Sipariş=Order|İrsaliye=Dispatch Note|Teklif=Offer|Talep=Request
Cari Kart=Account|Cari Kodu=Account Code|Cari Kart Kodu=Account Code|Ünvanı=Name|Cari Ünvanı=Account Name|Bakiye=Balance|İlgili Kişi=Contact
İlçe=District|Şehir=City|Kayıt Türü=Kind|Vergi Numarası=Tax Number|Vergi Dairesi=Tax Office|TC Kimlik No=Identity Number|Şube=Branch
Satış Elemanı=Sales Person|Yetki Kodu=Authority Code|Döviz=Currency|Döviz Kuru=Rate|Ödeme Planı=Payment Plan|Kısa Açıklama=Short Description
Vade Kontrolü=Due Date Check|Risk Limiti=Credit Limit|Uyarı Notu=Warning|Durum=Status|Durumu=Status|Aktif=Active|Pasif=Passive|Potansiyel=Prospect
Fiş No=Slip No|Fiş=Slip|Belge No=Document No|Fatura No=Invoice No|Fatura-İrsaliye No=Invoice or Dispatch No|İrsaliye No=Dispatch No|Tarih=Date|Saat=Time
Türü=Type|Fiş Türü=Slip Type|Ortalama Vade=Due Date|Vade Günü=Days|Açıklama=Description|Net Tutar=Net|Tutar=Amount|Toplam=Total|Genel Toplam=Grand Total
Ara Toplam=Subtotal|Toplam İndirim=Total Discount|Toplam Masraf=Total Expenses|KDV=VAT|Miktar=Quantity|Birim=Unit|Borç=Debit|Alacak=Credit|Dahil=incl.
Hariç=excl.|Onay=Approval|Sevk Adresi=Delivery Address|Cari Yetkilisi=Contact|Üst İşlem Türü=Operation|Üst İşlem=Operation|Raporlama Dövizi=Reporting Currency
Raporlama Kuru=Reporting Rate|Toptan Satış=Wholesale|Perakende Satış=Retail|Mal Alım=Purchase|Cari Hesap Tahsilat=Collection|Cari Hesap Ödeme=Payment
Bankaya Yatırılan=Paid into the Bank|Bankadan Çekilen=Drawn from the Bank|Gider(Hizmet) Fişi=Expense|Cari / Kasa / Banka=Account / Cash / Bank
Kur Farkı (Borç)=Rate Difference (Debit)|Kur Farkı (Alacak)=Rate Difference (Credit)|İptal=Cancelled|Şahıs=Person|Kuruluş=Company
Fatura - Toptan Satış=Invoice - Wholesale|Marka=Brand|Stok Kodu=Goods Code|Barkod=Barcode|Fiili Stok=In Stock|Fiyat 1=Price 1|KDV Satış=Sales VAT
Kart Türü=Kind|Birimler=Units|Tedarikçiler=Suppliers|Kategoriler=Categories|Takip=Tracking|Yok=None|Kodu=Code|Adı=Name|Adı Soyadı=Name|Departman=Department
Görevi=Position|Cep Telefonu=Mobile|Oda=Room|Oda No=Room No|Misafir=Guest|Geliş=Arrival|Ayrılış=Departure|Geceleme=Nights|Masa=Table|Boş=Free
Temiz=Clean|Kirli=Dirty|Arızalı=Out of Order|Tüm Gün=All Day|Not=Note|Konu=Subject|Başlangıç=Start|Bitiş=End|Açık=Open|Düşük=Low|Yüksek=High|Acil=Urgent
Pts=Mon|Pzt=Mon|Sal=Tue|Çar=Wed|Per=Thu|Cum=Fri|Cmt=Sat|Paz=Sun|Ocak=January|Şubat=February|Mart=March|Nisan=April|Mayıs=May|Haziran=June|Temmuz=July
Ağustos=August|Eylül=September|Ekim=October|Kasım=November|Aralık=December
Kaydetme işlemi başarılı. Rapor ekranına gidilsin mi?=It is saved. Open the report?|Hızlı Yazdır=Quick Print|Rapor getirildi.=The report is here.
Paylaş=Share|Tasarım=Design|Standart Tasarım=Standard|Başlangıç Tarihi=From|Bitiş Tarihi=To|Şubeler=Branches|Gruplama=Groups|E-Mail Gönder=Send E-Mail
Kimden=From|Kime=To|Şablon=Template|Gönder=Send|Henüz satır yok.=No lines yet.|Kalem=Line|Fark=Difference|GG.AA.YYYY=DD.MM.YYYY|SS:DD=HH:MM
Hizmet Kartı=Service|Toplam Tutar=Total|Matrah=Net|KDV Oranı=VAT %|KDV Tutarı=VAT|Tevkifat Oranı=Withheld VAT Rate|Tevkifat Tutarı=Withheld VAT
Stopaj Oranı=Withheld Tax %|Stopaj Tutarı=Withheld Tax|Tutar (Cari)=Amount (Account)|Cari Dövizi=Account Currency|Cari Hesap=Account|Proje=Project
Tutar (Banka)=Amount (Bank)|Banka Dövizi=Bank Currency|Döviz İşlemi=Currency Exchange|Döviz İşlem Listesi=Currency Exchange|Alınan=Received|Verilen=Given|Alınan Tutar=Received|Verilen Tutar=Given
Verilen Döviz=Given Currency|Verilen Kuru=Given Rate|Banka Fişi=Bank Slip|Banka Fişi (Banka)=Bank Slip|Virman=Transfer|Virman (Banka)=Transfer
Gelen Havale=Incoming Transfer|Gelen Havale (Banka)=Incoming Transfer|Gönderilen Havale=Outgoing Transfer|Gönderilen Havale (Banka)=Outgoing Transfer
Açılış Fişi=Opening|Açılış Fişi (Banka)=Opening|Banka Hesabı=Bank Account|Detay=Detail|Çek (Müşteri)=Cheque (Customer)|Çek (Kendi)=Cheque (Own)
Senet (Müşteri)=Note (Customer)|Senet (Kendi)=Note (Own)|Çek Giriş=Cheques Received|Çek-Senet=Cheque or Note|Çek-Senetler=Cheques and Notes|adet=pcs
Bordro=Batch|Bordro Tarihi=Date|Seri No=Serial No|Vade=Due|Borçlu=Debtor|Banka Adı=Bank|Şube Kodu=Branch Code|Hesap No=Account No|Cirolu=Endorsed
Mahsup Fişi=Journal Voucher|Tahsil Fişi=Receipt Voucher|Tediye Fişi=Payment Voucher|Muhasebe Hesabı=Ledger Account|Borç (TL)=Debit (TL)|Alacak (TL)=Credit (TL)
Yerel Borç=Local Debit|Yerel Alacak=Local Credit|Nakit Tahsilat=Cash Received|Nakit Ödeme=Cash Paid|Borç Dekontu=Debit Note|Alacak Dekontu=Credit Note
Virman Fişi=Transfer|Kredi Kartı Fişi=Credit Card|Kredi Kartı İade Fişi=Credit Card Refund|Şirket Kredi Kartı Fişi=Company Credit Card
`;

/** English texts by the Turkish ones. Captions in capital letters are there, too. */
export const english: Record<string, string> = Object.fromEntries(
  pairs
    .trim()
    .split(/[|\n]/)
    .map(pair => pair.split('=') as [string, string])
    .flatMap(([turkish, said]) => [
      [turkish.toLocaleUpperCase('tr'), said],
      [turkish, said],
    ]),
);
