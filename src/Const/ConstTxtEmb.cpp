#include "Const/ConstTxtEmb.h"

#include <iterator>
#include <string>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Product.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsUrl.h"

namespace {

constexpr uint32_t kWebSiteAddress = kTxtInstallTexts + uint32_t(InText::kWebSiteAddress);
constexpr uint32_t kSupportSiteAddress = kTxtInstallTexts + uint32_t(InText::kSupportSiteAddress);
constexpr uint32_t kHomePage = 4, kSupportPage = 17;  // for OsUrlBuild

struct Row {
    const char* english;
    const char* french = english;
    const char* german = english;
    const char* italian = english;
    const char* spanish = english;
};
constexpr Row kRows[] = {
    // kTxtInstalledAt
    {"Quellmark is currently installed at this location:", "Quellmark est actuellement installé à cet emplacement :",
     "Quellmark ist zurzeit an diesem Ort installiert:", "Quellmark è attualmente installato in questa posizione:",
     "Quellmark está instalado actualmente en esta ubicación:"},
    // kTxtWhatToDo
    {"What would you like to do?", "Que souhaitez-vous faire ?", "Was möchtest du tun?", "Che cosa vuoi fare?",
     "¿Qué quieres hacer?"},
    // kTxtCafeSetup
    {"Internet Cafe Setup", "Installation pour cybercafé", "Installation für Internetcafés",
     "Installazione per Internet café", "Instalación para cibercafés"},
    // kTxtRun
    {"> Run Quellmark from its current location", "> Lancer Quellmark depuis son emplacement actuel",
     "> Quellmark von dort starten", "> Avvia Quellmark dalla posizione attuale",
     "> Ejecutar Quellmark desde su ubicación actual"},
    // kTxtReinstall
    {"> Reinstall Quellmark to its current location", "> Réinstaller Quellmark à son emplacement actuel",
     "> Quellmark dort neu installieren", "> Reinstalla Quellmark nella posizione attuale",
     "> Reinstalar Quellmark en su ubicación actual"},
    // kTxtUninstall
    {"> Uninstall Quellmark", "> Désinstaller Quellmark", "> Quellmark deinstallieren", "> Disinstalla Quellmark",
     "> Desinstalar Quellmark"},
    // kTxtPatch
    {"> Patch Quellmark", "> Mettre à jour Quellmark", "> Quellmark aktualisieren", "> Aggiorna Quellmark",
     "> Actualizar Quellmark"},
    // kTxtRepairing
    {"Repairing data archive...", "Réparation de l'archive de données...", "Das Datenarchiv wird repariert...",
     "Riparazione dell'archivio dati...", "Reparando el archivo de datos..."},
    // kTxtUnableToConnect
    {"Unable To Connect\n\nQuellmark is unable to connect to the " PUBLISHER " network. Please verify that your "
     "Internet connection is working, or try again in a few minutes.",
     "Connexion impossible\n\nQuellmark ne parvient pas à se connecter au réseau " PUBLISHER ". Vérifiez que votre "
     "connexion Internet fonctionne ou réessayez dans quelques minutes.",
     "Keine Verbindung\n\nQuellmark kann das " PUBLISHER "-Netzwerk nicht erreichen. Bitte prüfe, ob deine "
     "Internetverbindung funktioniert, oder versuche es in einigen Minuten noch einmal.",
     "Impossibile connettersi\n\nQuellmark non riesce a connettersi alla rete " PUBLISHER ". Verifica che la "
     "connessione a Internet funzioni oppure riprova tra qualche minuto.",
     "No se puede conectar\n\nQuellmark no puede conectarse a la red de " PUBLISHER ". Comprueba que tu conexión a "
     "Internet funciona o inténtalo de nuevo dentro de unos minutos."},
    // kTxtUnableToInstall
    {"Unable To Install\n\nThe installer could not write Quellmark to the specified directory. Please check that you "
     "have administrative access, that you have permission to install programs in the specified directory, and that "
     "there is sufficient space available on the drive.",
     "Installation impossible\n\nLe programme d'installation n'a pas pu écrire Quellmark dans le dossier indiqué. "
     "Vérifiez que vous disposez des droits d'administration, que vous pouvez installer des programmes dans ce "
     "dossier et qu'il reste assez d'espace sur le disque.",
     "Installation nicht möglich\n\nQuellmark konnte nicht in den angegebenen Ordner geschrieben werden. Bitte "
     "prüfe, ob du Administratorrechte hast, ob du in diesem Ordner Programme installieren darfst und ob auf dem "
     "Laufwerk genug Platz frei ist.",
     "Impossibile installare\n\nNon è stato possibile scrivere Quellmark nella cartella specificata. Verifica di "
     "avere i diritti di amministratore, di poter installare programmi in questa cartella e che sul disco ci sia "
     "spazio sufficiente.",
     "No se puede instalar\n\nEl instalador no ha podido escribir Quellmark en la carpeta indicada. Comprueba que "
     "tienes derechos de administrador, que puedes instalar programas en esa carpeta y que hay suficiente espacio en "
     "el disco."},
    // kTxtUnableToOpenArchive
    {"Unable To Open Archive File\n\nQuellmark is unable to access its archive file %S. Please verify that this file "
     "is accessible and writeable, and that no other program is currently using it.",
     "Impossible d'ouvrir l'archive\n\nQuellmark ne parvient pas à accéder à son archive %S. Vérifiez que ce fichier "
     "est accessible en écriture et qu'aucun autre programme ne l'utilise.",
     "Archiv kann nicht geöffnet werden\n\nQuellmark kann nicht auf sein Archiv %S zugreifen. Bitte prüfe, ob diese "
     "Datei gelesen und geschrieben werden kann und ob kein anderes Programm sie gerade benutzt.",
     "Impossibile aprire l'archivio\n\nQuellmark non riesce ad accedere al suo archivio %S. Verifica che questo file "
     "sia accessibile e scrivibile e che nessun altro programma lo stia usando.",
     "No se puede abrir el archivo de datos\n\nQuellmark no puede acceder a su archivo %S. Comprueba que se puede "
     "leer y escribir en él y que ningún otro programa lo está usando."},
    // kTxtAlreadyRunning
    {"Already Running\n\nQuellmark is unable to start because another copy is already running on this computer, or "
     "because the application has insufficient rights to successfully detect whether another copy is already running "
     "on this computer.",
     "Déjà lancé\n\nQuellmark ne peut pas démarrer, car une autre copie est déjà lancée sur cet ordinateur ou parce "
     "que le programme n'a pas les droits nécessaires pour le vérifier.",
     "Läuft bereits\n\nQuellmark kann nicht starten, weil es auf diesem Computer schon läuft oder weil dem Programm "
     "die Rechte fehlen, um das festzustellen.",
     "Già in esecuzione\n\nQuellmark non può essere avviato perché un'altra copia è già in esecuzione su questo "
     "computer o perché il programma non ha i diritti necessari per verificarlo.",
     "Ya se está ejecutando\n\nQuellmark no puede iniciarse porque ya hay otra copia en ejecución en este equipo o "
     "porque el programa no tiene los permisos necesarios para comprobarlo."},
    // kTxtChange
    {"Change...", "Modifier...", "Ändern...", "Cambia...", "Cambiar..."},
    // kTxtOk
    {"OK", "OK", "OK", "OK", "Aceptar"},
    // kTxtConnecting
    {"Connecting to " PUBLISHER, "Connexion à " PUBLISHER, "Verbindung zu " PUBLISHER " wird hergestellt",
     "Connessione a " PUBLISHER, "Conectando con " PUBLISHER},
    // kTxtConnectingLong
    {"Connecting to " PUBLISHER "...", "Connexion à " PUBLISHER "...", "Verbindung zu " PUBLISHER "...",
     "Connessione a " PUBLISHER "...", "Conectando con " PUBLISHER "..."},
    // kTxtDownloading
    {"Downloading...", "Téléchargement...", "Wird heruntergeladen...", "Download in corso...", "Descargando..."},
    // kTxtDownloadingMegabytes
    {"Downloading %u.%uMB (%uKB/sec)", "Téléchargement : %u,%u Mo (%u Ko/s)", "Download: %u,%u MB (%u KB/s)",
     "Download: %u,%u MB (%u KB/s)", "Descargando %u,%u MB (%u KB/s)"},
    // kTxtDownloadingKilobytes
    {"Downloading %uKB (%uKB/sec)", "Téléchargement : %u Ko (%u Ko/s)", "Download: %u KB (%u KB/s)",
     "Download: %u KB (%u KB/s)", "Descargando %u KB (%u KB/s)"},
    // kTxtDecompressing
    {"Decompressing", "Décompression", "Wird entpackt", "Decompressione", "Descomprimiendo"},
    // kTxtLoading
    {"Loading", "Chargement", "Wird geladen", "Caricamento", "Cargando"},
    // kTxtDownloadFailed
    {"Download failed!", "Échec du téléchargement !", "Download fehlgeschlagen!", "Download non riuscito!",
     "¡Error en la descarga!"},
    // kTxtFileRemaining
    {"%u file remaining", "%u fichier restant", "Noch %u Datei", "%u file rimanente", "%u archivo restante"},
    // kTxtFilesRemaining
    {"%u files remaining", "%u fichiers restants", "Noch %u Dateien", "%u file rimanenti", "%u archivos restantes"},
    // kTxtInstallingArchive
    {"Installing data archive...", "Installation de l'archive de données...", "Das Datenarchiv wird installiert...",
     "Installazione dell'archivio dati...", "Instalando el archivo de datos..."},
    // kTxtInsertDisc
    {"Please insert disc %u.", "Veuillez insérer le disque %u.", "Bitte Disc %u einlegen.", "Inserisci il disco %u.",
     "Inserta el disco %u."},
    // kTxtVirusScanner
    {"Disable virus scanner if you experience installation issues.",
     "Désactivez l'antivirus si vous rencontrez des problèmes d'installation.",
     "Schalte den Virenscanner ab, wenn es bei der Installation Probleme gibt.",
     "In caso di problemi di installazione, disattiva l'antivirus.",
     "Desactiva el antivirus si tienes problemas con la instalación."},

    // kTxtInstallTexts
    {"Quellmark"},
    {"&Location", "&Emplacement", "&Ort", "&Posizione", "&Ubicación"},
    {"&Folders", "&Dossiers", "O&rdner", "&Cartelle", "&Carpetas"},
    {"Select installation folder", "Choisir le dossier d'installation", "Installationsordner wählen",
     "Seleziona la cartella di installazione", "Seleccionar la carpeta de instalación"},
    {"Invalid folder name", "Nom de dossier non valide", "Ungültiger Ordnername", "Nome di cartella non valido",
     "Nombre de carpeta no válido"},
    {"Error: unable to create folder.", "Erreur : impossible de créer le dossier.",
     "Fehler: Der Ordner kann nicht angelegt werden.", "Errore: impossibile creare la cartella.",
     "Error: no se puede crear la carpeta."},
    {"OK", "OK", "OK", "OK", "Aceptar"},
    {"Cancel", "Annuler", "Abbrechen", "Annulla", "Cancelar"},
    {"C:\\Program Files"},  // kProgramFolder; nothing reads it
    {"Quellmark Web Site", "Site web de Quellmark", "Quellmark-Website", "Sito web di Quellmark",
     "Sitio web de Quellmark"},
    {"Quellmark Support Web Site", "Site d'assistance de Quellmark", "Quellmark-Support",
     "Sito di assistenza di Quellmark", "Sitio de asistencia de Quellmark"},
    {""},  // kWebSiteAddress: see ConstTxtEmbGet
    {""},  // kSupportSiteAddress: see ConstTxtEmbGet
    {"The location you've chosen to install Quellmark is on a disk that doesn't have enough free space.\n    "
     "Required:  %u MB\n    Available: %u MB\n\nPlease choose an alternate location or free additional disk space to "
     "proceed with installation.",
     "L'emplacement choisi pour installer Quellmark se trouve sur un disque qui n'a pas assez d'espace libre.\n    "
     "Nécessaire : %u Mo\n    Disponible : %u Mo\n\nChoisissez un autre emplacement ou libérez de l'espace pour "
     "poursuivre l'installation.",
     "Der gewählte Ort für Quellmark liegt auf einem Laufwerk, auf dem nicht genug Platz frei ist.\n    Benötigt:  "
     "%u MB\n    Verfügbar: %u MB\n\nBitte wähle einen anderen Ort oder schaffe Platz, um die Installation "
     "fortzusetzen.",
     "La posizione scelta per installare Quellmark si trova su un disco che non ha abbastanza spazio libero.\n    "
     "Necessario:  %u MB\n    Disponibile: %u MB\n\nScegli un'altra posizione o libera spazio sul disco per "
     "continuare l'installazione.",
     "La ubicación elegida para instalar Quellmark está en un disco que no tiene suficiente espacio libre.\n    "
     "Necesario:  %u MB\n    Disponible: %u MB\n\nElige otra ubicación o libera espacio en el disco para continuar "
     "con la instalación."},
    {"Uninstall Successful", "Désinstallation réussie", "Quellmark wurde deinstalliert", "Disinstallazione completata",
     "Desinstalación completada"},

    // kTxtCrashTexts
    {"&Send report to " PUBLISHER, "&Envoyer le rapport à " PUBLISHER, "Bericht an " PUBLISHER " &senden",
     "&Invia il rapporto a " PUBLISHER, "&Enviar el informe a " PUBLISHER},
    {"Don't send", "Ne pas envoyer", "Nicht senden", "Non inviare", "No enviar"},
    {"A serious error has occurred that prevents the program from continuing to run; however, your help can help "
     "prevent this error from occurring in the future by reporting the error to " PUBLISHER ". Please press the send "
     "button to report this error.",
     "Une erreur grave empêche le programme de continuer. En la signalant à " PUBLISHER ", vous pouvez aider à éviter "
     "qu'elle ne se reproduise. Cliquez sur le bouton d'envoi pour la signaler.",
     "Wegen eines schweren Fehlers kann das Programm nicht weiterlaufen. Wenn du ihn " PUBLISHER " meldest, hilfst du, "
     "ihn in Zukunft zu vermeiden. Klicke dazu auf „Bericht an " PUBLISHER " senden“.",
     "Si è verificato un errore grave e il programma non può continuare. Segnalandolo a " PUBLISHER " puoi "
     "contribuire a evitare che si ripeta. Premi il pulsante di invio per segnalarlo.",
     "Se ha producido un error grave y el programa no puede continuar. Si informas a " PUBLISHER ", puedes ayudar a "
     "evitar que se repita. Pulsa el botón de envío para informar del error."},
    {"Your assistance in tracking this error is greatly appreciated, and your email address will not be used for any "
     "purpose other than in relation to this error report.",
     "Merci de nous aider à trouver la cause de cette erreur. Votre adresse e-mail ne servira qu'au traitement de ce "
     "rapport.",
     "Vielen Dank für deine Hilfe bei der Suche nach diesem Fehler. Deine E-Mail-Adresse wird nur im Zusammenhang "
     "mit diesem Bericht verwendet.",
     "Grazie per l'aiuto nella ricerca di questo errore. Il tuo indirizzo e-mail verrà usato solo in relazione a "
     "questo rapporto.",
     "Gracias por ayudarnos a localizar este error. Tu dirección de correo solo se usará en relación con este "
     "informe."},
    {"&Please enter any notes you think might be helpful to solving this problem.",
     "&Notez ici tout ce qui pourrait aider à résoudre ce problème.",
     "&Bitte schreibe hier alles auf, was helfen könnte, das Problem zu lösen.",
     "&Scrivi qui tutto ciò che potrebbe aiutare a risolvere il problema.",
     "&Anota aquí todo lo que pueda ayudar a resolver el problema."},
    {"&Include email reply address", "&Joindre mon adresse e-mail pour une réponse",
     "&E-Mail-Adresse für eine Antwort mitsenden", "Includi l'indirizzo &e-mail per la risposta",
     "&Incluir mi dirección de correo para la respuesta"},
    {"Your error log has been sent to " PUBLISHER ". Your help is appreciated!",
     "Votre rapport d'erreur a été envoyé à " PUBLISHER ". Merci de votre aide !",
     "Dein Fehlerbericht wurde an " PUBLISHER " gesendet. Danke für deine Hilfe!",
     "Il rapporto di errore è stato inviato a " PUBLISHER ". Grazie per l'aiuto!",
     "Tu informe de error se ha enviado a " PUBLISHER ". ¡Gracias por tu ayuda!"},
    {"An error prevented your email from being sent to " PUBLISHER "!",
     "Une erreur a empêché l'envoi du message à " PUBLISHER " !",
     "Wegen eines Fehlers konnte die E-Mail nicht an " PUBLISHER " gesendet werden!",
     "Un errore ha impedito l'invio del messaggio a " PUBLISHER "!",
     "¡Un error ha impedido enviar el mensaje a " PUBLISHER "!"},
    {"Cancel send:%u", "Annuler l'envoi : %u", "Senden abbrechen: %u", "Annulla invio: %u", "Cancelar el envío: %u"},
    {"Sho&w details >>", "&Afficher les détails >>", "&Details anzeigen >>", "Mostra &dettagli >>",
     "&Mostrar detalles >>"},

    // kTxtAlertTitle
    {"Quellmark"},
    // kTxtYes
    {"Yes", "Oui", "Ja", "Sì", "Sí"},
    // kTxtNo
    {"No", "Non", "Nein", "No", "No"},
    // kTxtAlertOk
    {"OK", "OK", "OK", "OK", "Aceptar"},
    // kTxtContinue
    {"Do you want to continue?", "Voulez-vous continuer ?", "Möchtest du fortfahren?", "Vuoi continuare?",
     "¿Quieres continuar?"},
    // kTxtUnsupportedHardware
    {"Quellmark has detected that your System’s Video Card is an unsupported hardware device. Please be certain that "
     "your Video Card meets the minimum system requirements to play Quellmark as intended.",
     "Quellmark a détecté que votre carte graphique n'est pas prise en charge. Assurez-vous qu'elle répond à la "
     "configuration minimale requise pour jouer à Quellmark dans de bonnes conditions.",
     "Deine Grafikkarte wird von Quellmark nicht unterstützt. Bitte vergewissere dich, dass sie die "
     "Mindestanforderungen erfüllt, damit du Quellmark wie vorgesehen spielen kannst.",
     "Quellmark ha rilevato una scheda video non supportata. Assicurati che soddisfi i requisiti minimi di sistema "
     "per giocare a Quellmark come previsto.",
     "Quellmark ha detectado que tu tarjeta gráfica no es compatible. Asegúrate de que cumple los requisitos mínimos "
     "para jugar a Quellmark como es debido."},
    // kTxtDriverFailed
    {"Quellmark has encountered an unrecoverable graphics driver error and must terminate.\n\nClicking on the URL "
     "below will open a web page with more information.",
     "Le pilote graphique a signalé une erreur irrécupérable et Quellmark doit se fermer.\n\nCliquez sur l'adresse "
     "ci-dessous pour ouvrir une page web contenant plus d'informations.",
     "Im Grafiktreiber ist ein schwerer Fehler aufgetreten; Quellmark muss beendet werden.\n\nEin Klick auf die "
     "Adresse unten öffnet eine Webseite mit weiteren Informationen.",
     "Il driver grafico ha segnalato un errore irreversibile e Quellmark deve essere chiuso.\n\nFai clic "
     "sull'indirizzo qui sotto per aprire una pagina web con ulteriori informazioni.",
     "El controlador gráfico ha sufrido un error irrecuperable y Quellmark debe cerrarse.\n\nHaz clic en la "
     "dirección de abajo para abrir una página web con más información."},
    // kTxtNo3d
    {"Unable to initialize 3D output. Quellmark needs OpenGL 3.3: please verify that your video driver "
     "is up to date.\n\nClick the URL below to open a web page with more information.",
     "Impossible d'initialiser l'affichage 3D. Quellmark a besoin d'OpenGL 3.3 : vérifiez que votre "
     "pilote graphique est à jour.\n\nCliquez sur l'adresse ci-dessous pour ouvrir une page web contenant plus "
     "d'informations.",
     "Die 3D-Ausgabe kann nicht gestartet werden. Quellmark braucht OpenGL 3.3: Bitte prüfe, ob "
     "dein Grafiktreiber aktuell ist.\n\nEin Klick auf die Adresse unten öffnet eine Webseite mit weiteren "
     "Informationen.",
     "Impossibile avviare l'output 3D. Quellmark richiede OpenGL 3.3: verifica che il driver video sia "
     "aggiornato.\n\nFai clic sull'indirizzo qui sotto per aprire una pagina web con ulteriori informazioni.",
     "No se puede iniciar la salida 3D. Quellmark necesita OpenGL 3.3: comprueba que tu controlador "
     "gráfico esté actualizado.\n\nHaz clic en la dirección de abajo para abrir una página web con más información."},
    // kTxtNoFormerVideo
    {"Unable to revert to previous video settings. Please verify that you have an updated video driver with OpenGL "
     "3.3.\n\nClick the URL below to open a web page with more information.",
     "Impossible de rétablir les paramètres vidéo précédents. Vérifiez que vous disposez d'un pilote graphique à jour "
     "avec OpenGL 3.3.\n\nCliquez sur l'adresse ci-dessous pour ouvrir une page web contenant plus d'informations.",
     "Die vorherigen Grafikeinstellungen können nicht wiederhergestellt werden. Bitte prüfe, ob ein aktueller "
     "Grafiktreiber mit OpenGL 3.3 vorhanden ist.\n\nEin Klick auf die Adresse unten öffnet eine Webseite mit weiteren "
     "Informationen.",
     "Impossibile ripristinare le impostazioni video precedenti. Verifica di avere un driver video aggiornato con "
     "OpenGL 3.3.\n\nFai clic sull'indirizzo qui sotto per aprire una pagina web con ulteriori informazioni.",
     "No se puede volver a la configuración de vídeo anterior. Comprueba que tienes un controlador gráfico actualizado "
     "con OpenGL 3.3.\n\nHaz clic en la dirección de abajo para abrir una página web con más información."},
};
static_assert(std::size(kRows) == kTxtCount);

// The addresses are never destroyed, because callers may keep the pointers.
const char* WebSiteAddress() {
    static const std::string& s_address = *new std::string(OsUrlBuild(kHomePage));
    return s_address.c_str();
}
const char* SupportSiteAddress() {
    static const std::string& s_address = *new std::string(OsUrlBuild(kSupportPage));
    return s_address.c_str();
}

}  // namespace

const char* ConstTxtEmbGet(uint32_t id) {
    EdCheck(id < kTxtCount);
    if (id == kWebSiteAddress) return WebSiteAddress();
    if (id == kSupportSiteAddress) return SupportSiteAddress();
    switch (OsLocaleLanguage()) {
        case OsLanguage::kFrench: return kRows[id].french;
        case OsLanguage::kGerman: return kRows[id].german;
        case OsLanguage::kItalian: return kRows[id].italian;
        case OsLanguage::kSpanish: return kRows[id].spanish;
        default: return kRows[id].english;
    }
}
