/*
 * Supplies the raw material for sample pictures: photos with their texts, endings for titles, and
 * places. Pictures are derived from it by arithmetic on their number: divided by the number of
 * photos, the remainder selects the photo, while the quotient selects the title's ending, the crop
 * and the mirroring. Nothing is stored between calls, so a number leads to the same result at
 * every start, and several threads can make pictures at once from these constant tables.
 */
#include "StandIn/SamplePhotos.h"

#include <QImageReader>

namespace Velmora {

namespace {

// The order and the number of photos matter. Boards and briefs refer to photos by position, so a
// new one in the middle would shift them to other motifs. Another count would also change which
// photo belongs to a picture number, although the pictures saved at the first start would stay as
// they are. Briefs need at least three keywords per photo.
constexpr SamplePhoto Photos[] = {
    {"seeding_by_Clements_Engelhardt.jpg", "Dandelion seed heads in a meadow",
     "Dandelions gone to seed stand in long grass against the low sun.",
     "dandelion,seed head,meadow,grass,backlit,spring,nature,flower,wildflower,sunlight,growth,fragility,field,"
     "close-up,copy space,tranquil scene"},
    {"sunset_by_Aitzol_Berasategi.jpg", "Sunrise over a mountain ridge",
     "The sun comes up behind the hills, seen from a stony summit.",
     "sunrise,mountain,summit,hill,sky,sun,horizon,dawn,landscape,hiking,outdoors,scenics,sunbeam,beauty in nature,"
     "adventure,no people"},
    {"picosdeeuropa_by_Aitzol_Berasategi.jpg", "Footpath below limestone peaks",
     "A worn path leads across an alpine pasture towards jagged rocks with the last snow.",
     "mountain range,path,hiking,alps,limestone,peak,snow,pasture,trail,rock,travel,cloud,summer,wilderness,"
     "national park,landscape"},
    {"aitzgorri_by_Aitzol_Berasategi.jpg", "Autumn beeches below a grey ridge",
     "A green meadow and a wood in autumn colours, with a long mountain ridge behind.",
     "autumn,forest,beech tree,mountain,meadow,fall colours,landscape,rural scene,season,hill,orange colour,"
     "woodland,countryside,sky,tree,europe"},
    {"life_by_Aitzol_Berasategi.jpg", "Stream cascading through a mossy wood",
     "Water runs over mossy boulders in a shady valley.",
     "stream,waterfall,forest,moss,boulder,water,nature,flowing,ravine,green colour,wet,tree,hiking,tranquil scene,"
     "environment,freshness"},
    {"friends_by_Aitzol_Berasategi.jpg", "Two spaniels looking out from a porch",
     "Two cocker spaniels wait behind the railing of a wooden house.",
     "dog,cocker spaniel,pets,porch,two animals,waiting,curiosity,wooden house,railing,friendship,animal themes,"
     "domestic animals,looking,mammal,home,cute"},
    {"Picture_0B_by_freespace.jpg", "Halved fig in a red bowl",
     "Half a ripe fig in a lacquered red bowl, in hard sunlight, from above.",
     "fig,fruit,bowl,red,food,healthy eating,halved,ripe,sunlight,shadow,still life,directly above,vegan food,sweet,"
     "freshness,minimalism"},
    {"Picture_1A_by_freespace.jpg", "Paintbrushes in many colours",
     "Used paintbrushes with bristles in blue, pink and green.",
     "paintbrush,art,creativity,colour,multi coloured,studio,craft,paint,bristle,artist,hobby,education,close-up,"
     "vibrant colour,tool,workshop"},
    {"Wine_by_Jakkub_Mede.jpg", "Drum and red wine on a wooden floor",
     "A hand drum lies in front of a table made of pallets, on which a glass of wine stands.",
     "wine,drum,djembe,pallet,table,living room,relaxation,music,home interior,evening,drink,percussion instrument,"
     "wooden floor,cosy,lifestyles,glass"},
    {"Dragonfly_by_Bolly.jpg", "Dragonfly resting on a dry stem",
     "A dragonfly sits on the tip of a withered stem in front of green leaves.",
     "dragonfly,insect,stem,garden,wildlife,macro,summer,wing,leaf,blue sky,animal,perching,nature,close-up,outdoors,"
     "sunlight"},
    {"Bridge_by_Sander_Klootwijk.jpg", "Bridge cables against a wide sky",
     "The cables of a bridge cross above an estuary at low tide.",
     "bridge,cable,sky,engineering,architecture,estuary,river,steel,cloud,geometry,abstract,infrastructure,"
     "suspension bridge,horizon,blue,travel"},
    {"greentock_by_Peter_Nerlich.jpg", "Wall clock seen from below",
     "A modern clock with metal numerals, from a low angle.",
     "clock,time,wall,deadline,hour,minute hand,modern,design,business,punctuality,metal,numeral,low angle view,"
     "office,green,waiting"},
    {"mate/nature/Dune.jpg", "Dune grass in front of the sea",
     "Golden marram grass bends in the wind on a dune above the sea.",
     "dune,marram grass,sea,beach,coast,wind,summer,golden colour,sky,vacation,seaside,horizon over water,nature,"
     "landscape,sand,tranquility"},
    {"mate/nature/Storm.jpg", "Storm clouds over a country road", "Dark clouds gather above an empty road at dusk.",
     "storm,cloud,road,dramatic sky,weather,rain,dusk,empty road,blurred motion,travel,climate,overcast,speed,dark,"
     "journey,thunderstorm"},
    {"mate/nature/LadyBird.jpg", "Ladybird among forget-me-nots",
     "A ladybird walks along a stem between blue forget-me-nots.",
     "ladybird,forget-me-not,beetle,insect,blue,flower,spring,garden,stem,macro,red,luck,nature,fragility,biodiversity,"
     "close-up"},
    {"mate/nature/Garden.jpg", "French marigold in full bloom",
     "A red and yellow marigold in front of a garden out of focus.",
     "marigold,flower,garden,bloom,petal,red,yellow,summer,gardening,blossom,ornamental plant,selective focus,nature,"
     "vibrant colour,flowerbed,botany"},
    {"mate/nature/YellowFlower.jpg", "Yellow daisy on black", "The petals of a yellow daisy reach out of the dark.",
     "daisy,yellow,flower,petal,black background,bloom,macro,pollen,studio shot,beauty in nature,freshness,botany,"
     "single flower,contrast,plant,summer"},
    {"mate/nature/FreshFlower.jpg", "Heart of an orange zinnia",
     "The inner petals of an orange zinnia, so close that they fill the picture.",
     "zinnia,orange,flower,macro,petal,full frame,bloom,softness,pattern,warm colours,plant,abstract,nature,"
     "freshness,summer,softness"},
    {"mate/nature/TwoWings.jpg", "Two dandelion seeds about to fly",
     "The last two seeds on a dandelion, with flowers out of focus behind.",
     "dandelion,seed,macro,fragility,wind,lightness,flower,orange,nature,hope,change,pair,selective focus,garden,"
     "softness,new beginnings"},
    {"mate/nature/RainDrops.jpg", "Raindrops on broad leaves", "Drops of rain stand on green leaves after a shower.",
     "raindrop,leaf,green,rain,water,freshness,plant,dew,wet,nature,growth,macro,environment,spring,garden,"
     "purity"},
    {"mate/nature/GreenMeadow.jpg", "Fresh blades of grass", "Young grass, thick and even, fills the picture.",
     "grass,lawn,green,blade of grass,spring,growth,full frame,nature,freshness,meadow,environment,backgrounds,"
     "gardening,softness,texture,sustainability"},
    {"mate/nature/Blinds.jpg", "Light through a palm leaf", "The ribs of a large leaf, lit from behind.",
     "leaf,palm leaf,green,pattern,rib,backlit,tropical climate,plant,texture,abstract,full frame,nature,"
     "photosynthesis,botany,close-up,backgrounds"},
    {"mate/nature/Aqua.jpg", "Crown of a water drop", "A drop hits the water and throws up a crown.",
     "water,drop,splash,ripple,macro,high speed photography,blue,purity,liquid,impact,freshness,motion,abstract,"
     "reflection,physics,clean"},
    {"mate/nature/Wood.jpg", "Weathered boards painted white",
     "Old boards with flaking white paint run into the distance.",
     "wood,board,texture,white,weathered,paint,old,rustic,backgrounds,plank,surface,pattern,diminishing perspective,"
     "material,copy space,minimalism"},
};

// Each ending brings its own space or comma. The first is empty, so the pictures 0 to 23 have the
// plain titles. Ten endings for 24 photos give 240 different titles, and picture 240 has the same
// title as picture 0.
constexpr const char* TitleSuffixes[] = {
    "",           ", detail",         " at first light", " after the rain", " in late summer",
    ", panorama", " with copy space", " in soft light",  " at dusk",        ", from a low angle",
};

// The builder gives each run of 16 picture numbers one trip, so the twelve places last for 192
// pictures before they repeat. It looks up the country codes without a check, so a new one must be
// known to Refs::Countries().
constexpr SampleTrip Trips[] = {
    {"ES", "Potes", "Cantabria"},     {"NO", "Reine", "Nordland"},  {"NL", "Domburg", "Zeeland"},
    {"PT", "Sagres", "Faro"},         {"IT", "Orvieto", "Umbria"},  {"SE", "Abisko", "Lapland"},
    {"FR", "Annecy", "Haute-Savoie"}, {"UK", "Keswick", "Cumbria"}, {"DE", "Prerow", "Vorpommern"},
    {"IS", "Vik", "Sudurland"},       {"US", "Moab", "Utah"},       {"JP", "Nikko", "Tochigi"},
};

} // namespace

// The span refers to a constant table that lives as long as the program, so callers may keep it
// and references to its photos.
std::span<const SamplePhoto> SamplePhoto::All() {
    return Photos;
}

// Uses a reader of its own for each call, which matters because the builder calls this from
// several threads.
QImage SamplePhoto::ReadImage(int size) const {
    QImageReader reader(QStringLiteral("/usr/share/backgrounds/") + file);
    // The size comes from the file's header, before the picture is decoded. The longer side
    // becomes `size`, whether the photo is larger or smaller: with 1280, a photo of 3000 x 2000
    // pixels becomes 1280 x 853.
    reader.setScaledSize(reader.size().scaled(size, size, Qt::KeepAspectRatio));
    return reader.read();
}

// Combines the photo's title with an ending that changes after each round through the photos.
// Picture 30 shows photo 6 in the second round, so it's called "Halved fig in a red bowl, detail".
QString SamplePhoto::GetTitle(int pictureNumber) {
    const size_t count = std::size(Photos);
    return QString(Photos[size_t(pictureNumber) % count].title)
           + TitleSuffixes[size_t(pictureNumber) / count % std::size(TitleSuffixes)];
}

// Cuts a smaller part out of the photo for each further round through the photos. Variation 0 is
// the whole photo and variation 11 keeps 61.5% of its width and height, before the cycle begins
// again.
QImage SamplePhoto::MakeVariation(const QImage& photo, int pictureNumber) {
    const int variation = pictureNumber / int(All().size()) % 12;
    const double scale = 1 - 0.035 * variation;
    const QSize croppedSize = photo.size() * scale;
    // The crop lies at the left, in the middle or at the right, and at the top or at the bottom.
    // For picture 100 and a photo of 1280 x 853 pixels, the variation is 4 and the scale 0.86. The
    // crop has 1101 x 734 pixels, and of the 179 spare columns, 89 are cut off at the left.
    const QPoint corner((photo.width() - croppedSize.width()) * (variation % 3) / 2,
                        (photo.height() - croppedSize.height()) * (variation % 2));
    const QImage cropped = photo.copy(QRect(corner, croppedSize));
    // This mirrors the variations 4 and 9, exchanging left and right only, so that nothing stands
    // on its head.
    return variation % 5 == 4 ? cropped.mirrored(true, false) : cropped;
}

// The conversion to size_t keeps the index within the table even for a negative number, for which
// % would otherwise give a negative result. Trip 17, that of the last batch, is the sixth place in
// the table.
const SampleTrip& SampleTrip::GetByNumber(int number) {
    return Trips[size_t(number) % std::size(Trips)];
}

} // namespace Velmora
