#include "StandIn/SampleVocabulary.h"

#include "catalogue/Refs.h"
#include "runtime/Crypto.h"
#include "vocabulary/KeywordSuggestions.h"

namespace Velmora {

namespace {

using enum KeywordSuggestionType;

struct TermGroup {
    TermCategory category;
    /// Set if the program itself suggests these terms as keywords. They then get the same IDs as in the program's list
    /// of suggestions. All other terms get new IDs.
    std::optional<KeywordSuggestionType> suggestionList;
    /// The terms as `English=German`, separated by commas. The most popular ones come first.
    const char* words;
};

constexpr TermGroup TermGroups[] = {
    {TermCategory::People, Age,
     "baby=Baby,newborn=Neugeborenes,toddler=Kleinkind,preschooler=Vorschulkind,child=Kind,schoolchild=Schulkind,"
     "pre-teen=Älteres Kind,teenager=Jugendlicher,young adult=Junger Erwachsener,adult=Erwachsener,"
     "twenties=Zwanziger,thirties=Dreißiger,mid adult=Mittleres Alter,forties=Vierziger,mature adult=Reifes Alter,"
     "fifties=Fünfziger,senior adult=Senior,seventies=Siebziger,all ages=Jedes Alter,"
     "family=Familie,mother=Mutter,father=Vater,parents=Eltern,daughter=Tochter,son=Sohn,sister=Schwester,"
     "brother=Bruder,siblings=Geschwister,twins=Zwillinge,grandmother=Großmutter,grandfather=Großvater,"
     "grandparents=Großeltern,grandchild=Enkelkind,aunt=Tante,uncle=Onkel,cousin=Cousin,couple=Paar,wife=Ehefrau,"
     "husband=Ehemann,bride=Braut,groom=Bräutigam,friends=Freunde,neighbour=Nachbar,colleague=Kollege,"
     "classmate=Mitschüler,teacher=Lehrer,pupil=Schüler,apprentice=Auszubildender,student=Student,"
     "pensioner=Rentner,multi-generation family=Mehrgenerationenfamilie"},
    {TermCategory::People, Women,
     "women=Frauen,senior women=Seniorinnen,one senior woman=Eine Seniorin,only senior women=Nur Seniorinnen,"
     "mature women=Reife Frauen,one mature woman=Eine reife Frau,only mature women=Nur reife Frauen,"
     "mid adult women=Frauen mittleren Alters,one mid adult woman=Eine Frau mittleren Alters,"
     "only mid adult women=Nur Frauen mittleren Alters,young women=Junge Frauen,one young woman=Eine junge Frau,"
     "only young women=Nur junge Frauen,girls=Mädchen,one girl=Ein Mädchen,only girls=Nur Mädchen,"
     "teenage girls=Weibliche Teenager,one teenage girl=Ein weiblicher Teenager,"
     "only teenage girls=Nur weibliche Teenager,toddler girls=Kleine Mädchen,one toddler girl=Ein kleines Mädchen,"
     "only toddler girls=Nur kleine Mädchen,baby girls=Weibliche Babys,one baby girl=Ein weibliches Baby,"
     "only baby girls=Nur weibliche Babys"},
    {TermCategory::People, Men,
     "men=Männer,senior men=Senioren,one senior man=Ein Senior,only senior men=Nur Senioren,mature men=Reife Männer,"
     "one mature man=Ein reifer Mann,only mature men=Nur reife Männer,mid adult men=Männer mittleren Alters,"
     "one mid adult man=Ein Mann mittleren Alters,only mid adult men=Nur Männer mittleren Alters,"
     "young men=Junge Männer,one young man=Ein junger Mann,only young men=Nur junge Männer,boys=Jungen,"
     "one boy=Ein Junge,only boys=Nur Jungen,teenage boys=Männliche Teenager,one teenage boy=Ein männlicher Teenager,"
     "only teenage boys=Nur männliche Teenager,toddler boys=Kleine Jungen,one toddler boy=Ein kleiner Junge,"
     "only toddler boys=Nur kleine Jungen,baby boys=Männliche Babys,one baby boy=Ein männliches Baby,"
     "only baby boys=Nur männliche Babys"},
    {TermCategory::People, NumberOfPeople,
     "no people=Keine Menschen,one person=Eine Person,two people=Zwei Personen,three people=Drei Personen,"
     "four people=Vier Personen,five people=Fünf Personen,people=Menschen,small group of people=Kleine Gruppe,"
     "medium group of people=Mittelgroße Gruppe,large group of people=Große Gruppe,group of people=Menschengruppe,"
     "crowd=Menschenmenge,audience=Publikum,queue=Warteschlange,team=Team,one animal=Ein Tier,two animals=Zwei Tiere,"
     "three animals=Drei Tiere,group of animals=Tiergruppe,herd=Herde"},
    {TermCategory::Composition, Composition,
     "horizontal=Querformat,vertical=Hochformat,square=Quadratisches Format,panorama=Panorama,copy space=Textfreiraum,"
     "full frame=Formatfüllend,centred=Mittig,close-up=Nahaufnahme,extreme close-up=Extreme Nahaufnahme,"
     "headshot=Kopfbild,portrait=Porträt,head and shoulders=Kopf und Schultern,waist up=Hüftaufwärts,"
     "three quarter length=Dreiviertellänge,full length=Ganzkörperansicht,cut out=Freisteller,"
     "white background=Weißer Hintergrund,black background=Schwarzer Hintergrund,"
     "coloured background=Farbiger Hintergrund,plain background=Einfarbiger Hintergrund,selective focus=Selektiver "
     "Fokus,"
     "focus on foreground=Fokus auf den Vordergrund,focus on background=Fokus auf den Hintergrund,"
     "shallow depth of field=Geringe Tiefenschärfe,symmetry=Symmetrie,pattern=Muster,repetition=Wiederholung,"
     "in a row=In einer Reihe,side by side=Nebeneinander,diagonal=Diagonale,overlapping=Überlappend,"
     "frame within a frame=Bild im Bild,negative space=Leerraum,still life=Stillleben,flat lay=Auslage von oben,"
     "part of=Teil von,contrast=Kontrast,order=Ordnung,disorder=Unordnung,abundance=Überfluss,simplicity=Einfachheit,"
     "geometry=Geometrie,silhouette=Silhouette"},
    {TermCategory::Composition, Viewpoint,
     "front view=Vorderansicht,side view=Seitenansicht,rear view=Rückansicht,profile view=Profil,"
     "three quarter view=Dreiviertelansicht,low angle view=Froschperspektive,high angle view=Aufsicht,"
     "directly above=Direkt von oben,directly below=Direkt von unten,eye level=Augenhöhe,aerial view=Luftbild,"
     "drone point of view=Drohnenansicht,bird's-eye view=Vogelperspektive,personal perspective=Subjektive Kamera,"
     "over the shoulder=Über die Schulter,tilted=Geneigt,wide shot=Totale,surface level=Bodennähe,"
     "looking at camera=Blick in die Kamera,looking away=Wegsehen,looking up=Nach oben sehen,"
     "looking down=Nach unten sehen,looking through window=Durchs Fenster sehen,looking over shoulder=Schulterblick,"
     "looking sideways=Zur Seite sehen,looking at view=Die Aussicht betrachten,face to face=Von Angesicht zu Angesicht,"
     "eyes closed=Geschlossene Augen,eye contact=Augenkontakt,staring=Starren,through a fence=Durch einen Zaun,"
     "from a car=Aus einem Auto,from a train=Aus einem Zug,from an aeroplane=Aus einem Flugzeug,"
     "from a boat=Von einem Boot,from a balcony=Von einem Balkon,from a tower=Von einem Turm,"
     "from a bridge=Von einer Brücke,from a summit=Von einem Gipfel,from the water=Vom Wasser aus,"
     "indoors=Innenaufnahme,outdoors=Im Freien,underwater=Unter Wasser,studio=Studio,in the street=Auf der Straße,"
     "at home=Zuhause,in the office=Im Büro,in the garden=Im Garten,in the forest=Im Wald,on the beach=Am Strand,"
     "in the mountains=In den Bergen,in the city=In der Stadt,in the countryside=Auf dem Land,at the lake=Am See,"
     "day=Tag,night=Nacht,dawn=Morgendämmerung,dusk=Abenddämmerung,sunrise=Sonnenaufgang,sunset=Sonnenuntergang,"
     "spring=Frühling,summer=Sommer,autumn=Herbst,winter=Winter,rain=Regen,snow=Schnee,fog=Nebel,storm=Sturm,"
     "clear sky=Klarer Himmel,overcast=Bedeckter Himmel,moonlight=Mondlicht,sunlight=Sonnenlicht,"
     "street light=Straßenlaterne,candlelight=Kerzenschein,firelight=Feuerschein,twilight=Zwielicht"},
    {TermCategory::Subject, Pandemic,
     "pandemic=Pandemie,epidemic=Epidemie,virus=Virus,infection=Infektion,infectious disease=Infektionskrankheit,"
     "lockdown=Ausgangssperre,quarantine=Quarantäne,social distancing=Abstand halten,face mask=Gesichtsmaske,"
     "surgical mask=Operationsmaske,protective glove=Schutzhandschuh,protective suit=Schutzanzug,"
     "hand sanitiser=Handdesinfektion,washing hands=Hände waschen,disinfection=Desinfektion,vaccination=Impfung,"
     "vaccine=Impfstoff,syringe=Spritze,medical test=Medizinischer Test,thermometer=Thermometer,fever=Fieber,"
     "cough=Husten,sneezing=Niesen,healthcare=Gesundheitswesen,hospital=Krankenhaus,doctor=Arzt,nurse=Krankenpfleger,"
     "patient=Patient,laboratory=Labor,research=Forschung,scientist=Wissenschaftler,hygiene=Hygiene,"
     "prevention=Vorbeugung,safety=Sicherheit,risk=Risiko,crisis=Krise,isolation=Isolation,solitude=Einsamkeit,"
     "working at home=Heimarbeit,home schooling=Heimunterricht,video call=Videoanruf,home delivery=Lieferung,"
     "empty shelf=Leeres Regal,closed shop=Geschlossener Laden,curfew=Sperrstunde,travel ban=Reiseverbot,"
     "solidarity=Solidarität,recovery=Genesung,community=Gemeinschaft,volunteer=Freiwilliger,key worker=Systemrelevant,"
     "ambulance=Krankenwagen,pharmacy=Apotheke,medicine=Medizin,immune system=Immunsystem,microbiology=Mikrobiologie,"
     "statistics=Statistik,news=Nachrichten,unemployment=Arbeitslosigkeit,recession=Rezession,economy=Wirtschaft,"
     "government=Regierung,border control=Grenzkontrolle,airport=Flughafen,public transport=Öffentlicher Verkehr,"
     "ventilator=Beatmungsgerät"},
    {TermCategory::Composition, VideoTechnique,
     "slow motion=Zeitlupe,time lapse=Zeitraffer,real time=Echtzeit,panning=Schwenk,tilting=Neigung,zoom "
     "in=Heranzoomen,"
     "zoom out=Herauszoomen,tracking shot=Kamerafahrt,handheld camera=Handkamera,steady shot=Ruhige Kamera,"
     "point of view video=Kamerablick,loop=Endlosschleife,green screen=Grüner Hintergrund,"
     "rack focus=Schärfeverlagerung,stop motion=Stop-Motion,reversed video=Rückwärts,animation=Animation"},
    {TermCategory::Composition, ImageTechnique,
     "photography=Fotografie,colour image=Farbbild,black and white=Schwarzweiß,sepia=Sepia,monochrome=Einfarbig,"
     "blurred motion=Bewegungsunschärfe,defocused=Unscharf,macro=Makro,long exposure=Langzeitbelichtung,"
     "multiple exposure=Mehrfachbelichtung,high dynamic range=Hoher Kontrastumfang,infrared=Infrarot,"
     "lens flare=Blendenfleck,backlit=Gegenlicht,high key=Helle Töne,low key=Dunkle Töne,soft light=Weiches Licht,"
     "flash=Blitzlicht,light trail=Lichtspur,bokeh=Bokeh,fisheye lens=Fischauge,telephoto=Teleobjektiv,"
     "toned image=Getöntes Bild,digital composite=Fotomontage,photo filter=Bildfilter,instant photo=Sofortbild,"
     "film grain=Filmkorn,x-ray=Röntgenbild,satellite view=Satellitenbild,photomicrograph=Mikroskopaufnahme,"
     "scan=Scan,photogram=Fotogramm,pinhole camera=Lochkamera,cross processing=Crossentwicklung,"
     "illustration=Illustration,drawing=Zeichnung,painting=Gemälde,watercolour=Aquarell,oil painting=Ölgemälde,"
     "sketch=Skizze,vector=Vektorgrafik,computer graphic=Computergrafik,three dimensional=Dreidimensional,"
     "collage=Collage,engraving=Kupferstich,woodcut=Holzschnitt,etching=Radierung,lithograph=Lithografie,"
     "cartoon=Cartoon,caricature=Karikatur,calligraphy=Kalligrafie,graffiti=Graffiti,mosaic=Mosaik,"
     "paper craft=Papierkunst,embroidery=Stickerei,icon=Symbol,logo=Logo,map=Landkarte,diagram=Diagramm,"
     "infographic=Infografik,blueprint=Bauplan,technical drawing=Technische Zeichnung,texture=Textur,"
     "fractal=Fraktal,gradient=Farbverlauf,retro style=Retro,minimalism=Minimalismus,surreal=Surreal"},
    {TermCategory::Concept, PositiveEmotions,
     "happiness=Glück,joy=Freude,love=Liebe,smiling=Lächeln,laughing=Lachen,fun=Spaß,enjoyment=Genuss,"
     "cheerful=Fröhlich,excitement=Aufregung,contentment=Zufriedenheit,relaxation=Entspannung,hope=Hoffnung,"
     "pride=Stolz,affection=Zuneigung,trust=Vertrauen,confidence=Selbstvertrauen,gratitude=Dankbarkeit,"
     "tenderness=Zärtlichkeit,serenity=Gelassenheit,curiosity=Neugier,inspiration=Inspiration,relief=Erleichterung,"
     "surprise=Überraschung,satisfaction=Genugtuung,optimism=Optimismus"},
    {TermCategory::Concept, NegativeEmotions,
     "sadness=Traurigkeit,stress=Stress,anger=Wut,fear=Angst,worry=Sorge,loneliness=Alleinsein,depression=Depression,"
     "frustration=Frustration,grief=Trauer,pain=Schmerz,despair=Verzweiflung,boredom=Langeweile,tiredness=Müdigkeit,"
     "confusion=Verwirrung,disappointment=Enttäuschung,jealousy=Eifersucht,shame=Scham,guilt=Schuld,disgust=Ekel,"
     "shock=Schock,shyness=Schüchternheit,regret=Reue,envy=Neid,hatred=Hass"},
    {TermCategory::Place, std::nullopt,
     "beach=Strand,mountain=Berg,forest=Wald,lake=See,river=Fluss,sea=Meer,island=Insel,coast=Küste,valley=Tal,"
     "desert=Wüste,waterfall=Wasserfall,meadow=Wiese,field=Feld,garden=Garten,park=Park,city=Stadt,village=Dorf,"
     "street=Straße,bridge=Brücke,harbour=Hafen,lighthouse=Leuchtturm,castle=Burg,church=Kirche,market=Markt,"
     "station=Bahnhof,office=Büro,kitchen=Küche,school=Schule,farm=Bauernhof,vineyard=Weinberg,Europe=Europa,"
     "Germany=Deutschland,Netherlands=Niederlande,Norway=Norwegen,Spain=Spanien,Italy=Italien,France=Frankreich"},
    {TermCategory::Subject, std::nullopt,
     "nature=Natur,landscape=Landschaft,sky=Himmel,cloud=Wolke,water=Wasser,tree=Baum,flower=Blume,leaf=Blatt,"
     "grass=Gras,rock=Fels,sand=Sand,wave=Welle,sun=Sonne,moon=Mond,star=Stern,horizon=Horizont,animal=Tier,dog=Hund,"
     "cat=Katze,horse=Pferd,bird=Vogel,fish=Fisch,butterfly=Schmetterling,bee=Biene,sheep=Schaf,food=Essen,fruit=Obst,"
     "vegetable=Gemüse,bread=Brot,coffee=Kaffee,wine=Wein,car=Auto,bicycle=Fahrrad,train=Zug,boat=Boot,"
     "aeroplane=Flugzeug,house=Haus,window=Fenster,door=Tür,table=Tisch,chair=Stuhl,book=Buch,computer=Computer,"
     "smartphone=Smartphone,camera=Kamera,clock=Uhr,tool=Werkzeug,wall=Mauer,path=Weg,architecture=Architektur"},
    {TermCategory::Concept, std::nullopt,
     "travel=Reise,holiday=Urlaub,business=Geschäftsleben,technology=Technologie,health=Gesundheit,sport=Sport,"
     "education=Bildung,freedom=Freiheit,adventure=Abenteuer,beauty=Schönheit,tranquillity=Stille,growth=Wachstum,"
     "teamwork=Teamarbeit,success=Erfolg,creativity=Kreativität,tradition=Tradition,celebration=Feier,"
     "environment=Umwelt,sustainability=Nachhaltigkeit,friendship=Freundschaft,strength=Stärke,speed=Geschwindigkeit,"
     "time=Zeit,music=Musik,art=Kunst,luxury=Luxus,hiking=Wandern,cooking=Kochen,reading=Lesen,playing=Spielen"},
    // The simulated portal looks up all other words in WordNet, an English dictionary. WordNet lacks some meanings of
    // "jaguar", so list all of them here.
    {TermCategory::Subject, std::nullopt,
     "jaguar - big cat=Jaguar - Raubkatze,jaguar - sports car=Jaguar - Sportwagen,"
     "jaguar - Aztec warrior=Jaguar - Aztekenkrieger"},
};

/// The colours that the program suggests as keywords, with the same IDs as in the program.
constexpr std::pair<qint32, const char*> Colors[] = {
    {95563, "aquamarine=Aquamarin"},
    {70958, "beige=Beige"},
    {62173, "black=Schwarz"},
    {62174, "blue=Blau"},
    {240205, "bronze=Bronze"},
    {62175, "brown=Braun"},
    {7230036, "camel colored=Kamelhaarfarben"},
    {240358, "champagne colored=Champagnerfarben"},
    {240645, "burgundy=Burgunderrot"},
    {240648, "coral colored=Korallenrot"},
    {240649, "cream colored=Cremefarben"},
    {16041248, "emerald green=Smaragdgrün"},
    {76246, "gold colored=Goldfarben"},
    {62178, "gray=Grau"},
    {62176, "green=Grün"},
    {9861930, "hot pink=Pink"},
    {7593809, "jade green=Jadegrün"},
    {7791032, "olive green=Olivgrün"},
    {240658, "lavender colored=Lavendelfarben"},
    {13908885, "light blue=Hellblau"},
    {68432, "lilac colored=Fliederfarben"},
    {124905, "magenta=Magenta"},
    {7055176, "maroon=Kastanienbraun"},
    {97581, "mint green=Mintgrün"},
    {7047039, "navy blue=Marineblau"},
    {62180, "orange colored=Orangefarben"},
    {125842, "pale pink=Blassrosa"},
    {15377542, "peach colored=Pfirsichfarben"},
    {62181, "pink=Rosa"},
    {62183, "purple=Lila"},
    {62184, "red=Rot"},
    {11227099, "rose colored=Rosenrot"},
    {144729, "royal blue=Königsblau"},
    {165936, "rust colored=Rostrot"},
    {8130968, "sand colored=Sandfarben"},
    {76444, "silver colored=Silberfarben"},
    {15899151, "teal=Blaugrün"},
    {65668, "turquoise=Türkis"},
    {12380279, "plum colored=Pflaumenfarben"},
    {98126, "verdigris=Grünspan"},
    {62185, "white=Weiß"},
    {62186, "yellow=Gelb"},
};

std::vector<SampleVocabulary::Entry> MakeEntries() {
    std::vector<SampleVocabulary::Entry> entries;
    QSet<qint32> ids;
    const auto add = [&](qint32 id, const QString& words, TermCategory category, qsizetype popularity) {
        // Some terms are in two groups. Add them only once.
        if (!ids.contains(id))
            entries.push_back({id, words.section('=', 0, 0), words.section('=', 1), category, quint8(popularity)});
        ids << id;
    };
    for (const auto& [id, words] : Colors)
        add(id, QString::fromUtf8(words), TermCategory::Composition, 120);
    qint32 ownID = 700'001;
    for (const TermGroup& group : TermGroups) {
        std::vector<qint32> suggestedIDs;
        if (group.suggestionList) {
            suggestedIDs = KeywordSuggestions::TermIDsForType(*group.suggestionList);
            std::ranges::copy(KeywordSuggestions::MoreTermIDsForType(*group.suggestionList),
                              std::back_inserter(suggestedIDs));
            std::erase(suggestedIDs, KeywordSuggestions::SeparatorID);
        }
        const QStringList words = QString::fromUtf8(group.words).split(',');
        for (qsizetype i = 0; i < words.size(); ++i)
            add(group.suggestionList ? suggestedIDs.at(size_t(i)) : ownID++, words[i], group.category,
                250 - 230 * i / words.size());
    }
    return entries;
}

} // namespace

const std::vector<SampleVocabulary::Entry>& SampleVocabulary::Entries() {
    static const std::vector<Entry> entries = MakeEntries();
    return entries;
}

Terms::Vocabulary SampleVocabulary::GetForLanguage(const Language& language) {
    Terms::Vocabulary vocabulary;
    for (const Entry& entry : Entries())
        vocabulary.insert(entry.id,
                          {language.Locale == "de" ? entry.german : entry.english, entry.category, entry.popularity});
    return vocabulary;
}

QByteArray SampleVocabulary::MakeTermDataFile(const Terms::Vocabulary& vocabulary, const Language& language) {
    auto ids = vocabulary.keys();
    std::ranges::sort(ids);
    BinaryWriter writer;
    writer.WriteInt32(qint32(ids.size()));
    qint32 previousID = 0;
    for (const qint32 id : ids) {
        const Terms::TermData& data = *vocabulary.constFind(id);
        writer.WriteVarInt(quint32(id - previousID));
        if (&language == &Refs::Languages().DefaultLanguage()) {
            writer.WriteByte(quint8(data.Category));
            writer.WriteByte(data.Popularity);
        }
        writer.WriteString(data.Text);
        previousID = id;
    }
    return DeflateFile(Crypto::EncryptTermData(writer.Bytes()));
}

} // namespace Velmora
