// The world map.
'use strict';

const ANTARCTICA = '010';

/** The Equal Earth projection: no country looks larger than it is. */
function equalEarth([longitude, latitude]) {
    const [a1, a2, a3, a4] = [1.340264, -0.081106, 0.000893, 0.003796];
    const m = Math.sqrt(3) / 2;
    const t = Math.asin(m * Math.sin(latitude * Math.PI / 180));
    const x = longitude * Math.cos(t) / (m * (a1 + 3 * a2 * t ** 2 + t ** 6 * (7 * a3 + 9 * a4 * t ** 2)));
    return [x, t * (a1 + a2 * t ** 2 + t ** 6 * (a3 + a4 * t ** 2)) * 180 / Math.PI];
}

/** An outline that crosses the date line would be drawn across the whole map, so it stays on the eastern side. */
function projectedRing(ring) {
    const crosses = ring.some((point, i) => i > 0 && Math.abs(point[0] - ring[i - 1][0]) > 180);
    return ring.map(([x, y]) => equalEarth([crosses && x < 0 ? x + 360 : x, y]));
}

/** The ISO codes of the countries that the map has. It is made when it is first asked for. */
function mapCountries() {
    if (!echarts.getMap('world')) {
        const codes = new Map(countryCodes.map(([letters, , number]) => [number, letters]));
        const outline = ({id, properties, geometry: {type, coordinates}}) => ({
            type: 'Feature',
            properties: {name: codes.get(id) ?? properties.name},
            geometry: {
                type: 'MultiPolygon',
                coordinates: (type === 'Polygon' ? [coordinates] : coordinates).map(rings => rings.map(projectedRing)),
            },
        });
        const {features} = topojson.feature(worldAtlas, worldAtlas.objects.countries);
        const shown = features.filter(({id}) => id !== ANTARCTICA);
        echarts.registerMap('world', {type: 'FeatureCollection', features: shown.map(outline)});
    }
    return new Set(echarts.getMap('world').geoJSON.features.map(({properties}) => properties.name));
}

/** What the shades are worth, at even steps of the colour. */
function scaleOf(metric, largest, shade) {
    const {isMoney} = measures[metric];
    const steps = [1 / 16, 1 / 4, 9 / 16, 1].map(share => isMoney ? largest * share : Math.ceil(largest * share));
    const write = isMoney ? format.briefMoney : format.briefCount;
    return legendOf([...new Set(steps)].map(value => ({name: write(value), color: shade(value)})));
}

function drawMap(body, sums, {yMetricIDs: [y]}) {
    const onMap = mapCountries();
    const all = sums.countries();
    const byCode = new Map(all.filter(({key}) => onMap.has(key)).map(group => [group.key, group]));
    const largest = Math.max(1, ...[...byCode.values()].map(measures[y].of));
    // One country mostly has half of all sales; the root keeps the others apart.
    const strength = value => 0.18 + 0.82 * Math.sqrt(Math.max(value, 0) / largest);
    const shade = value => echarts.color.lerp(strength(value), [cssValue('land'), measureColour(y)]);
    const region = ([name, group]) => {
        const value = measures[y].of(group);
        const areaColor = shade(value);
        return {name, value, itemStyle: {areaColor}, emphasis: {itemStyle: {areaColor}}};
    };
    const nameOf = code => code.length === 2 ? countryNames.of(code) : code;
    const ranked = [...byCode.values()].sort((a, b) => measures[y].of(b) - measures[y].of(a));
    plot(body.appendChild(element('div.map')), {
        series: [{
            type: 'map',
            map: 'world',
            aspectScale: 1,
            preserveAspect: true,
            left: 0,
            right: 0,
            top: 0,
            bottom: 0,
            selectedMode: false,
            itemStyle: {areaColor: cssValue('land'), borderColor: cssValue('content'), borderWidth: 0.5},
            emphasis: {label: {show: false}, itemStyle: {areaColor: cssValue('land'), borderColor: cssValue('text')}},
            data: [...byCode].map(region),
        }],
        figures: figuresText(ranked.map(({key}) => nameOf(key)), [{values: ranked.map(group => valueText(y, group))}]),
        tooltip: {formatter: ({name}) => figuresTip(nameOf(name), byCode.get(name) ?? emptyGroup(name), [y])},
    });
    if (byCode.size)
        body.append(scaleOf(y, largest, shade));
    const elsewhere = all.filter(({key}) => !onMap.has(key));
    if (elsewhere.length)
        body.append(element('p.note', {}, format.text(texts.notOnMap, valueText(y, joined(REST, elsewhere)))));
}
